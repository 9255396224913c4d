/** Who has which custom role. */
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Routes } from "../router";
import type { Service } from "../service";
import { log } from "./activity";
import { ROLE_LIMITS } from "./describe-role";
import { announceOrg, changeMember, isGivenTo, syncChannels } from "./membership";
import type { OrgRecord, RoleHolderRecord, RoleRecord } from "./records";
import { leads } from "./rights";
import { beyondPowers, isWithin } from "./role-powers";
import { demand, orgMemberId, type Standing, Standings } from "./standing";
import { communityTables } from "./tables";

export function roleHolderRoutes(service: Service): Routes {
  return {
    "GET /v1/roles/:role/members": (call) => {
      const { role, standing } = seenRole(service, call);
      demand(standing.rights, "roles.view", "You can't see the roles here.");
      return {
        members: holdersOf(service, role).flatMap((holder) => describeHolder(service, role, holder) ?? []),
      };
    },

    "PUT /v1/roles/:role/members/:user": (call) => assign(service, call, giveRole),
    "DELETE /v1/roles/:role/members/:user": (call) => assign(service, call, takeRole),
  };
}

export function seenRole(service: Service, call: Call): { role: RoleRecord; standing: Standing } {
  const { user } = signedInUser(service, call);
  const role = communityTables(service).roles.get(call.param("role"));
  const standing = role && new Standings(service, user.id).in(role.orgId);
  if (!standing) throw new ApiFailure(404, "not_found", "That role isn't there any more.");
  return { role, standing };
}

function assign(
  service: Service,
  call: Call,
  change: (service: Service, org: OrgRecord, role: RoleRecord, userId: string) => void,
) {
  const { role, standing } = seenRole(service, call);
  const { org, rights } = standing;
  const userId = call.param("user");
  demand(rights, "roles.assign", "You can't assign roles here.");
  if (role.archived || !isWithin(role, rights)) throw beyondPowers();
  const other = new Standings(service, userId).in(org.id);
  if (other && leads(other) && standing.role !== "OWNER" && userId !== standing.userId) {
    throw new ApiFailure(403, "forbidden", "Only owners can change the roles of admins.");
  }
  change(service, org, role, userId);
  log(service, org.id, standing.userId, { action: "role.assign", target: userId, detail: role.name });
  announceOrg(service, org.id);
  return { ok: true };
}

export function holdersOf(service: Service, { id }: RoleRecord) {
  return communityTables(service).holdersOf.list({ roleId: id });
}

export function giveRole(service: Service, org: OrgRecord, role: RoleRecord, userId: string): void {
  const { members, holders } = communityTables(service);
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
    changeMember(service, org, userId, { roleIds: [...member.roleIds, role.id] });
  });
}

export function takeRole(service: Service, org: OrgRecord, role: RoleRecord, userId: string): void {
  const { members, holders } = communityTables(service);
  const member = members.get(orgMemberId(org.id, userId));
  service.store.together(() => {
    holders.remove(`${role.id}:${userId}`);
    if (!member) return;
    changeMember(service, org, userId, { roleIds: member.roleIds.filter((id) => id !== role.id) });
  });
}

/** For a role that is given automatically. */
export function giveToAll(service: Service, org: OrgRecord, role: RoleRecord): void {
  for (const member of communityTables(service).membersOf.list({ orgId: org.id })) {
    const isFull = member.roleIds.length >= ROLE_LIMITS.rolesPerMember;
    if (member.role === "GUEST" || isFull || !isGivenTo(role.autoAssign, member.joinedAt)) continue;
    giveRole(service, org, role, member.userId);
  }
}

export function saveRole(service: Service, org: OrgRecord, before: RoleRecord, after: RoleRecord): void {
  const givesView = ({ archived, permissions, denies }: RoleRecord) =>
    archived ? "" : [permissions, denies].map((keys) => keys.includes("channels.view")).join();
  service.store.together(() => {
    communityTables(service).roles.put(after);
    // Channels name roles as well, so an archived one may have opened some of them.
    if (before.archived === after.archived && givesView(before) === givesView(after)) return;
    syncChannels(
      service,
      org,
      holdersOf(service, after).map(({ userId }) => userId),
    );
  });
}

function describeHolder(service: Service, { orgId }: RoleRecord, { userId, assignedAt }: RoleHolderRecord) {
  const user = service.users.get(userId);
  const member = communityTables(service).members.get(orgMemberId(orgId, userId));
  if (!user || !member) return null;
  const { id, username, displayName } = user;
  return { id, username, displayName, orgRole: member.role, assignedAt };
}
