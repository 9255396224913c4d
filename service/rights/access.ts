/** Who may see a conversation. */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { ConversationRecord, MemberRecord } from "./records";
import { Standings } from "./standing";
import { placeTables } from "./tables";

export function memberId(conversationId: string, userId: string): string {
  return `${conversationId}:${userId}`;
}

export function membershipOf(
  service: Service,
  conversationId: string,
  userId: string,
): MemberRecord | undefined {
  return placeTables(service).members.get(memberId(conversationId, userId));
}

/** A channel may have thousands of people, and each word that is written there asks for them. */
export function memberIdsOf(service: Service, conversationId: string): string[] {
  const start = memberId(conversationId, "").length;
  return placeTables(service)
    .membersOf.ids({ conversationId })
    .map((id) => id.slice(start));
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
