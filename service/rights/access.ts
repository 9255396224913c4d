/** Who may see a conversation. */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { ConversationRecord, MemberRecord } from "./records";
import { Standings } from "./standing";
import { orgTables, placeTables } from "./tables";
import { type UnsettledRecord, unsettledTable } from "./unsettled";
import { standingsOf, viewerIn } from "./viewers";

export function memberId(conversationId: string, userId: string): string {
  return `${conversationId}:${userId}`;
}

export function membershipOf(
  service: Service,
  conversationId: string,
  userId: string,
): MemberRecord | undefined {
  const member = placeTables(service).members.get(memberId(conversationId, userId));
  const unsettled = unsettledTable(service).get(conversationId);
  return unsettled ? settledMember(service, unsettled, userId, member) : member;
}

/** In a channel whose people are still being let in and out, this one goes first. */
function settledMember(
  service: Service,
  unsettled: UnsettledRecord,
  userId: string,
  member: MemberRecord | undefined,
): MemberRecord | undefined {
  const conversation = placeTables(service).conversations.get(unsettled.id);
  if (!conversation || !new Standings(service, userId).sees(conversation, member)) return undefined;
  if (member || !conversation.channel?.autoJoin) return member;
  return letInBy(service, unsettled, conversation, userId);
}

/** For somebody who isn't in the channel, and by a change is to be. */
export function letInBy(
  service: Service,
  { since, unreadSince = since }: Pick<UnsettledRecord, "since" | "unreadSince">,
  conversation: ConversationRecord,
  userId: string,
): MemberRecord {
  const readUpTo =
    unreadSince < since && knewItBefore(service, unreadSince, conversation, userId) ? unreadSince : since;
  return putMember(service, { ...newMember(conversation, userId, since), readUpTo });
}

/** For who comes in, and may have been there before. */
export function putMember(service: Service, member: MemberRecord): MemberRecord {
  const { members, ownLanes } = placeTables(service);
  return members.put({ ...member, hasOwnMessages: ownLanes.get(member.id) !== undefined });
}

/** Whether somebody was in the community by then, and reads what was said in the channel before they came. */
function knewItBefore(
  service: Service,
  time: number,
  conversation: ConversationRecord,
  userId: string,
): boolean {
  const standings = new Standings(service, userId);
  const standing = standings.in(conversation.orgId ?? "");
  return (
    standing !== null &&
    standing.member.joinedAt <= time &&
    standings.at(conversation).has("messages.history")
  );
}

/** What stands up to this time in the order was said before: it can be read, but isn't unread. */
export function newMember(
  { id: conversationId, type }: Pick<ConversationRecord, "id" | "type">,
  userId: string,
  since: number,
): MemberRecord {
  return {
    id: memberId(conversationId, userId),
    conversationId,
    type,
    userId,
    role: "MEMBER",
    joinedAt: since,
    readUpTo: since,
    hasOwnMessages: false,
    isHidden: false,
  };
}

/** A channel may have thousands of people, and each word that is written there asks for them. */
export function memberIdsOf(service: Service, conversationId: string): string[] {
  if (unsettledTable(service).get(conversationId)) {
    return membersIn(service, conversationId).map(({ userId }) => userId);
  }
  const start = memberId(conversationId, "").length;
  return placeTables(service)
    .membersOf.ids({ conversationId })
    .map((id) => id.slice(start));
}

/** With all that is kept of each of them. */
export function membersIn(service: Service, conversationId: string): MemberRecord[] {
  const inside = placeTables(service).membersOf.list({ conversationId });
  const unsettled = unsettledTable(service).get(conversationId);
  return unsettled ? settledMembers(service, unsettled, inside) : inside;
}

function settledMembers(
  service: Service,
  { id, orgId, since }: UnsettledRecord,
  inside: readonly MemberRecord[],
): MemberRecord[] {
  const conversation = placeTables(service).conversations.get(id);
  const org = orgTables(service).orgs.get(orgId);
  if (!org || !conversation?.channel) return [];
  const { channel } = conversation;
  const known = new Map(inside.map((member) => [member.userId, member]));
  const isSeenBy = viewerIn(service, channel);
  return standingsOf(service, org, orgTables(service).membersOf.list({ orgId })).flatMap((standing) => {
    const { userId } = standing;
    const member = known.get(userId);
    if (!isSeenBy(standing, member)) return [];
    return member ?? (channel.autoJoin ? newMember(conversation, userId, since) : []);
  });
}

export interface Access {
  conversation: ConversationRecord;
  member: MemberRecord;
  standings: Standings;
}

/** What only members may do. To strangers a conversation doesn't exist. */
export function memberAccess(service: Service, conversationId: string, userId: string): Access {
  const { conversation, member, standings } = visibleConversation(service, conversationId, userId);
  if (!member) throw new ApiFailure(403, "not_joined", "Join this channel first.");
  return { conversation, member, standings };
}

/** A community's channels can be seen by people who haven't joined them. */
export function visibleConversation(
  service: Service,
  conversationId: string,
  userId: string,
): Omit<Access, "member"> & { member: MemberRecord | undefined } {
  const conversation = placeTables(service).conversations.get(conversationId);
  const member = conversation && membershipOf(service, conversationId, userId);
  const standings = new Standings(service, userId);
  const isVisible =
    conversation?.type === "CHANNEL"
      ? standings.sees(conversation, member)
      : member !== undefined && !member.isHidden;
  if (!conversation || !isVisible) {
    throw new ApiFailure(404, "not_found", "That conversation isn't available to you.");
  }
  return { conversation, member, standings };
}
