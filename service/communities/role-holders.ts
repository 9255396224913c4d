/** Who has which custom role. */
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { notedWork } from "../in-pieces";
import { removeLater } from "../leftovers";
import { answerList } from "../long-answer";
import { log } from "../rights/activity-log";
import { announceOrg, channelsIn } from "../rights/org-members";
import { answersTo } from "../rights/rank";
import type { OrgMemberRecord, OrgRecord, RoleHolderRecord, RoleRecord } from "../rights/records";
import { OPENING_CHANNELS } from "../rights/rights";
import {
  demand,
  inheritedBy,
  orgMemberId,
  rolesOf,
  type Standing,
  Standings,
  standingOf,
} from "../rights/standing";
import { orgTables } from "../rights/tables";
import { noteGiven, noteTaken, takenRoleTables, wasTaken } from "../rights/taken-roles";
import type { Routes } from "../router";
import type { Service } from "../service";
import { ROLE_LIMITS } from "./describe-role";
import { syncChannels } from "./letting-in";
import { changeMember, isGivenTo } from "./membership";
import { beyondPowers, mayHandOn, seesRoles } from "./role-powers";

export function roleHolderRoutes(service: Service): Routes {
  return {
    "GET /v1/roles/:role/members": (call) =>
      answerList(service, call, "members", function* () {
        const { role, standing } = seenRole(service, call);
        demandRoles(standing);
        // A role that everybody gets lists the whole directory.
        demand(standing.rights, "members.view", "You can't browse this community's members.");
        const { holders, holdersOf } = orgTables(service);
        for (const id of holdersOf.ids({ roleId: role.id })) {
          const holder = holders.get(id);
          yield holder ? describeHolder(service, standing, holder) : null;
        }
      }),

    "PUT /v1/roles/:role/members/:user": (call) => assign(service, call, "role.assign", giveRole),
    "DELETE /v1/roles/:role/members/:user": (call) => assign(service, call, "role.unassign", takeRole),
  };
}

/** Whoever looks after roles sees them, also when they have hidden them from everybody. */
export function demandRoles({ rights }: Standing): void {
  if (seesRoles(rights)) return;
  throw new ApiFailure(403, "forbidden", "You can't see the roles here.");
}

export function seenRole(service: Service, call: Call): { role: RoleRecord; standing: Standing } {
  const { user } = signedInUser(service, call);
  const role = orgTables(service).roles.get(call.param("role"));
  const standing = role && new Standings(service, user.id).in(role.orgId);
  if (!standing) throw new ApiFailure(404, "not_found", "That role isn't there any more.");
  return { role, standing };
}

function assign(
  service: Service,
  call: Call,
  action: string,
  change: (service: Service, org: OrgRecord, role: RoleRecord, userId: string) => void,
) {
  const { role, standing } = seenRole(service, call);
  const { org, rights } = standing;
  const userId = call.param("user");
  demand(rights, "roles.assign", "You can't assign roles here.");
  if (role.archived || !mayHandOn(service, standing, role)) throw beyondPowers();
  const other = new Standings(service, userId).in(org.id);
  if (other && userId !== standing.userId && !answersTo(other, standing)) {
    throw new ApiFailure(403, "forbidden", "Only somebody above them can change that member's roles.");
  }
  service.store.together(() => {
    change(service, org, role, userId);
    log(service, org.id, standing.userId, { action, target: userId, detail: role.name });
  });
  announceOrg(service, org.id);
  return { ok: true };
}

export function holdersOf(service: Service, { id }: RoleRecord) {
  return orgTables(service).holdersOf.list({ roleId: id });
}

export function giveRole(service: Service, org: OrgRecord, role: RoleRecord, userId: string): void {
  const { members, holders } = orgTables(service);
  const member = members.get(orgMemberId(org.id, userId));
  if (!member || member.role === "GUEST") {
    throw new ApiFailure(404, "not_found", "Only members can have roles, and guests can't.");
  }
  if (member.roleIds.includes(role.id)) return;
  if (member.roleIds.length >= ROLE_LIMITS.rolesPerMember) {
    throw new ApiFailure(403, "limit_reached", `Members have up to ${ROLE_LIMITS.rolesPerMember} roles.`);
  }
  service.store.together(() => {
    holders.put({ id: `${role.id}:${userId}`, roleId: role.id, userId, assignedAt: service.now() });
    noteGiven(service, role.id, userId);
    changeMember(service, org, userId, { roleIds: [...member.roleIds, role.id] });
  });
}

/** By somebody's hand, so that nothing gives it back by itself. */
export function takeRole(service: Service, org: OrgRecord, role: RoleRecord, userId: string): void {
  service.store.together(() => {
    if (orgTables(service).holders.get(`${role.id}:${userId}`)) noteTaken(service, role, userId);
    endRole(service, org, role, userId);
  });
}

/** For a role that can't be given any more. */
export function endRole(service: Service, org: OrgRecord, role: RoleRecord, userId: string): void {
  const { members, holders } = orgTables(service);
  const member = members.get(orgMemberId(org.id, userId));
  service.store.together(() => {
    holders.remove(`${role.id}:${userId}`);
    if (!member) return;
    changeMember(service, org, userId, { roleIds: member.roleIds.filter((id) => id !== role.id) });
  });
}

interface GiftRecord {
  /** The role's, with its revision: what was given once isn't taken back because the rule has changed since. */
  id: string;
  roleId: string;
  rule: RoleRecord["autoAssign"];
  assignedAt: number;
  /** The last member who was looked at. */
  after?: Pick<OrgMemberRecord, "role" | "joinedAt" | "id">;
  /** Somebody got it since the first one was looked at. */
  isGiven?: boolean;
}

/** For a role that is given automatically. */
export function giveToAll(service: Service, { id, rev, autoAssign }: RoleRecord): void {
  const gift = { id: `${id}:${rev}`, roleId: id, rule: autoAssign, assignedAt: service.now() };
  if (autoAssign.mode !== "none") gifts.begin(service, gift, FIRST_STEPS);
}

/** Small communities are done with at once. */
const FIRST_STEPS = 10;
const PIECE = 20;

function giftTable({ store }: Service) {
  return store.table<GiftRecord>("role-gifts");
}

export const gifts = notedWork("Giving roles", giftTable, (service, gift) => {
  const { members, membersOf, holders, orgs, roles } = orgTables(service);
  const { roleId, rule, assignedAt, after } = gift;
  const role = roles.get(roleId);
  const org = role && orgs.get(role.orgId);
  if (!org) return false;
  const isMeant = ({ role: base, roleIds, joinedAt, userId }: OrgMemberRecord) =>
    base !== "GUEST" &&
    isGivenTo(rule, joinedAt) &&
    !roleIds.includes(roleId) &&
    roleIds.length < ROLE_LIMITS.rolesPerMember &&
    !wasTaken(service, roleId, userId);
  const page = membersOf.list({ orgId: org.id }, { after, limit: PIECE });
  const meant = page.filter(isMeant);
  for (const { id, userId, roleIds } of meant) {
    holders.put({ id: `${roleId}:${userId}`, roleId, userId, assignedAt });
    members.update(id, { roleIds: [...roleIds, roleId] });
  }
  const userIds = meant.map(({ userId }) => userId);
  if (meant.length > 0) syncChannels(service, org, userIds, channelsOpenedBy(service, role));
  const isGiven = gift.isGiven || meant.length > 0;
  const last = page.at(-1);
  if (last && page.length === PIECE) {
    const { id, role: base, joinedAt } = last;
    giftTable(service).put({ ...gift, isGiven, after: { id, role: base, joinedAt } });
    return true;
  }
  // Who was promoted meanwhile stands elsewhere in the order.
  if (isGiven) giftTable(service).put({ ...gift, isGiven: false, after: undefined });
  else announceOrg(service, org.id);
  return isGiven;
});

/** Looking at the others would take most of the time. */
function channelsOpenedBy(service: Service, { id, orgId, permissions, denies }: RoleRecord) {
  const channels = channelsIn(service, orgId);
  if (permissions.length + denies.length > 0) return channels;
  const tables = orgTables(service);
  return channels.filter(({ channel }) => {
    const rules = channel ? [...inheritedBy(tables, channel), ...channel.overwrites] : [];
    return rules.some(({ subject }) => subject === id);
  });
}

/** For a role that ends. It is archived by then, so nobody loses anything by it. */
export function takeFromAll(service: Service, { id, orgId }: RoleRecord): void {
  returns.begin(service, { id, orgId }, FIRST_STEPS);
  removeLater(service, takenRoleTables(service).takenAs, { roleId: id });
}

export const returns = notedWork(
  "Taking roles back",
  ({ store }) => store.table<Pick<RoleRecord, "id" | "orgId">>("ended-roles"),
  (service, { id: roleId, orgId }) => {
    const { members, holders, holdersOf } = orgTables(service);
    const page = holdersOf.list({ roleId }, { limit: PIECE });
    for (const { id, userId } of page) {
      holders.remove(id);
      const member = members.get(orgMemberId(orgId, userId));
      if (member) members.update(member.id, { roleIds: member.roleIds.filter((other) => other !== roleId) });
    }
    return page.length === PIECE;
  },
);

/** Whether it would come to restrict somebody who doesn't answer to this member. */
export function restrictsLeaders(
  service: Service,
  standing: Standing,
  before: RoleRecord,
  after: RoleRecord,
): boolean {
  const known = before.archived ? [] : before.denies;
  if (standing.role === "OWNER" || after.archived || after.denies.every((key) => known.includes(key))) {
    return false;
  }
  const { members } = orgTables(service);
  return holdersOf(service, after).some(({ userId }) => {
    const member = members.get(orgMemberId(after.orgId, userId));
    if (!member || member.role === "OWNER" || userId === standing.userId) return false;
    return !answersTo(standingOf(service, standing.org, member), standing);
  });
}

export function saveRole(service: Service, org: OrgRecord, before: RoleRecord, after: RoleRecord): void {
  const opens = ({ archived, permissions, denies }: RoleRecord) =>
    archived ? "" : OPENING_CHANNELS.map((key) => [permissions.includes(key), denies.includes(key)]).join();
  service.store.together(() => {
    orgTables(service).roles.put(after);
    // Channels name roles as well, so an archived one may have opened some of them.
    if (before.archived === after.archived && opens(before) === opens(after)) return;
    syncHolders(service, org, holdersOf(service, after));
  });
}

function syncHolders(service: Service, org: OrgRecord, people: readonly { userId: string }[]): void {
  syncChannels(
    service,
    org,
    people.map(({ userId }) => userId),
  );
}

function describeHolder(service: Service, standing: Standing, { userId, assignedAt }: RoleHolderRecord) {
  const user = service.users.get(userId);
  const member = orgTables(service).members.get(orgMemberId(standing.org.id, userId));
  if (!user || !member) return null;
  const { id, username, displayName } = user;
  const answersToMe = answersTo({ role: member.role, roles: rolesOf(service, member) }, standing);
  return { id, username, displayName, orgRole: member.role, assignedAt, answersToMe };
}
