/**
 * Who is in a community, and with that in its channels. Whatever changes somebody's rights ends here: it lets people
 * into the channels that are for them, and out of those that aren't any more.
 */
import { memberSubject } from "../../contract/communities/rule-subjects";
import { announceTo } from "../conversations/announce";
import { letIn } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { memberId, memberIdsOf, membershipOf } from "../rights/access";
import { announceOrg, channelsIn, leaveOrg } from "../rights/org-members";
import type {
  ConversationRecord,
  OrgMemberRecord,
  OrgRecord,
  Overwrite,
  RoleRecord,
} from "../rights/records";
import { type Holder, mayView, type Rights, rightsWithin } from "../rights/rights";
import { inheritedBy, orgMemberId, type Standing, Standings, standingOf } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { noteGiven, wasTaken } from "../rights/taken-roles";
import type { Service } from "../service";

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

/** For an account that ends. */
export function leaveOrgs(service: Service, userId: string): void {
  for (const { orgId } of orgTables(service).orgsOf.list({ userId })) {
    leaveOrg(service, orgId, userId);
    announceOrg(service, orgId);
  }
}

export function changeMember(
  service: Service,
  org: OrgRecord,
  userId: string,
  changes: Partial<Pick<OrgMemberRecord, "role" | "roleIds" | "nickname" | "title" | "expiresAt">>,
): void {
  if (changes.role === "OWNER" && service.users.get(userId)?.isBot) {
    throw new ApiFailure(403, "forbidden", "A bot can't own a community: nobody could ask it for anything.");
  }
  service.store.together(() => {
    orgTables(service).members.update(orgMemberId(org.id, userId), changes);
    if (changes.role || changes.roleIds) syncChannels(service, org, [userId]);
  });
}

/** Gives the people who have lost a channel. Without names, it looks at everybody. */
export function syncChannels(
  service: Service,
  org: OrgRecord,
  userIds?: readonly string[],
  channels = channelsIn(service, org.id),
): ReadonlySet<string> {
  const { members, membersOf } = orgTables(service);
  const records = userIds
    ? userIds.flatMap((userId) => members.get(orgMemberId(org.id, userId)) ?? [])
    : membersOf.list({ orgId: org.id });
  const standings = records.map((member) => standingOf(service, org, member));
  const lost = new Set<string>();
  for (const channel of channels) {
    for (const userId of syncChannel(service, channel, standings)) lost.add(userId);
  }
  return lost;
}

/** Whoever is in a channel when it becomes private stays there by name, and so does who has made it so. */
export function keepPeople(service: Service, channel: ConversationRecord, actorId: string): void {
  const { members } = conversationTables(service);
  for (const userId of new Set([actorId, ...memberIdsOf(service, channel.id)])) {
    const member = membershipOf(service, channel.id, userId);
    if (new Standings(service, userId).sees(channel, member)) continue;
    if (member) members.update(member.id, { wayIn: "added" });
    else letIn(service, channel, userId, { wayIn: "added" });
  }
}

function syncChannel(
  service: Service,
  conversation: ConversationRecord,
  standings: readonly Standing[],
): string[] {
  const { channel, id } = conversation;
  if (!channel) return [];
  const { members, membersOf } = conversationTables(service);
  // A few people are found faster one by one than among thousands.
  const areMany = standings.length > 1 && standings.length * 5 > membersOf.count({ conversationId: id });
  const inside = areMany ? membersOf.list({ conversationId: id }) : null;
  const everybody = inside && new Map(inside.map((member) => [member.userId, member]));
  const levels = [inheritedBy(orgTables(service), channel), channel.overwrites];
  const place = { kind: channel.kind, overwrites: levels.flat() };
  const rightsOf = channelRights(levels);
  const lost = standings.filter((standing) => {
    const { userId } = standing;
    const member = everybody ? everybody.get(userId) : members.get(memberId(id, userId));
    const isSeen = mayView(place, standing, rightsOf(standing), member);
    if (isSeen && !member && channel.autoJoin) letIn(service, conversation, userId);
    return member && !isSeen;
  });
  const userIds = lost.map(({ userId }) => userId);
  for (const userId of userIds) members.remove(memberId(id, userId));
  if (userIds.length > 0) announceTo(service, id, userIds);
  return userIds;
}

/** Worked out once for all people with the same roles. */
function channelRights(levels: readonly (readonly Overwrite[])[]): (standing: Standing) => Rights {
  const named = new Set(levels.flat().map(({ subject }) => subject));
  const known = new Map<string, Rights>();
  return (standing) => {
    const key = holderKey(standing, named);
    const rights =
      known.get(key) ??
      levels.reduce<Rights>((held, overwrites) => rightsWithin(held, standing, overwrites), standing.rights);
    known.set(key, rights);
    return rights;
  };
}

function holderKey({ userId, role, roles }: Holder, named: ReadonlySet<string>): string {
  const own = named.has(memberSubject(userId)) ? userId : "";
  return [role, own, ...roles.map(({ id }) => id).sort()].join(" ");
}
