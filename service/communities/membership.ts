/** Who is in a community, and with that in its channels. */
import { letIn } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { notedWork } from "../in-pieces";
import { memberId } from "../rights/access";
import { announceOrg, leaveOrg } from "../rights/org-members";
import type {
  ConversationRecord,
  MemberRecord,
  OrgMemberRecord,
  OrgRecord,
  RoleRecord,
} from "../rights/records";
import { leads } from "../rights/rights";
import { orgMemberId, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { noteGiven, wasTaken } from "../rights/taken-roles";
import type { Service } from "../service";
import { syncChannels } from "./letting-in";

type NewMember = Pick<OrgMemberRecord, "userId"> & Partial<OrgMemberRecord>;

export function joinOrg(service: Service, org: OrgRecord, member: NewMember): void {
  const joined: OrgMemberRecord = {
    role: "MEMBER",
    roleIds: [],
    nickname: null,
    title: null,
    expiresAt: null,
    joinedAt: service.now(),
    ...member,
    isBot: service.users.get(member.userId)?.isBot,
    id: orgMemberId(org.id, member.userId),
    orgId: org.id,
  };
  service.store.together(() => {
    const { members, holders } = orgTables(service);
    const given = rolesGivenTo(service, joined).map(({ id }) => id);
    const roleIds = joined.role === "GUEST" ? [] : [...new Set([...joined.roleIds, ...given])];
    members.put({ ...joined, roleIds });
    for (const roleId of roleIds) {
      holders.put({
        id: `${roleId}:${joined.userId}`,
        roleId,
        userId: joined.userId,
        assignedAt: joined.joinedAt,
      });
      noteGiven(service, roleId, joined.userId);
    }
    syncChannels(service, org, [joined.userId]);
    for (const area of service.areas) area.welcome?.(service, org, joined.userId);
  });
}

/** Those that members of this time get by themselves. */
export function rolesGivenTo(
  service: Service,
  { orgId, joinedAt, userId }: Pick<OrgMemberRecord, "orgId" | "joinedAt" | "userId">,
): RoleRecord[] {
  const known = orgTables(service).roles.listBy("orgId", orgId);
  return known.filter(
    ({ id, autoAssign }) => isGivenTo(autoAssign, joinedAt) && !wasTaken(service, id, userId),
  );
}

export function isGivenTo(
  { mode, before }: { mode: string; before: number | null },
  joinedAt: number,
): boolean {
  return mode === "everyone" || (mode === "joined_before" && before !== null && joinedAt < before);
}

/** For an account that ends. Those who lead a community go at once: it must not count on them any more. */
export function leaveOrgs(service: Service, userId: string): void {
  const led = orgTables(service)
    .orgsOf.list({ userId })
    .filter(({ role }) => leads({ role }));
  for (const { orgId } of led) leaveBehind(service, orgId, userId);
  exits.begin(service, { id: userId }, LEFT_AT_ONCE);
}

const LEFT_AT_ONCE = 10;

export const exits = notedWork(
  "Leaving communities",
  ({ store }) => store.table<{ id: string }>("leaving-members"),
  (service, { id: userId }) => {
    const [next] = orgTables(service).orgsOf.list({ userId }, { limit: 1 });
    if (next) leaveBehind(service, next.orgId, userId);
    return next !== undefined;
  },
);

function leaveBehind(service: Service, orgId: string, userId: string): void {
  leaveOrg(service, orgId, userId);
  announceOrg(service, orgId);
}

export function changeMember(
  service: Service,
  org: OrgRecord,
  userId: string,
  changes: Partial<Pick<OrgMemberRecord, "role" | "roleIds" | "nickname" | "title" | "expiresAt">>,
): void {
  const user = service.users.get(userId);
  if (changes.role === "OWNER" && user?.isBot) {
    throw new ApiFailure(403, "forbidden", "A bot can't own a community: nobody could ask it for anything.");
  }
  // An account leaves its communities by and by when it ends.
  if (changes.role === "OWNER" && !user) {
    throw new ApiFailure(409, "account_deleted", "That account has just been deleted.");
  }
  service.store.together(() => {
    orgTables(service).members.update(orgMemberId(org.id, userId), changes);
    if (changes.role || changes.roleIds) syncChannels(service, org, [userId]);
  });
}

/**
 * Whoever has come into a channel by themselves, or was added, stays there by name when it becomes private, and so does who
 * has made it so. Who was only put in because it was for everybody goes.
 */
export function keepPeople(service: Service, closed: ConversationRecord, actorId: string): void {
  const { members, membersOf } = conversationTables(service);
  const chosen = membersOf
    .list({ conversationId: closed.id })
    .filter(({ wayIn }) => wayIn !== undefined)
    .map(({ userId }) => userId);
  const open: ConversationRecord = {
    ...closed,
    channel: closed.channel && { ...closed.channel, kind: "PUBLIC" },
  };
  for (const userId of new Set([actorId, ...chosen])) {
    const member = members.get(memberId(closed.id, userId));
    const standings = new Standings(service, userId);
    // Whoever has lost the channel may not have been let out yet.
    if (standings.sees(closed, member) || (userId !== actorId && !standings.sees(open, member))) continue;
    if (member) members.update(member.id, { wayIn: "added" });
    else letIn(service, closed, userId, { wayIn: "added" });
  }
}

/** Whether somebody who is in a channel would still be in it if it became private. */
export function staysWhenPrivate(service: Service, open: ConversationRecord, member: MemberRecord): boolean {
  const { channel } = open;
  const closed: ConversationRecord = { ...open, channel: channel && { ...channel, kind: "PRIVATE" } };
  return new Standings(service, member.userId).sees(closed, { wayIn: member.wayIn && "added" });
}
