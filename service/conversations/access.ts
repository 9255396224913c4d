/** Who may see and do what in a conversation. */
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { ConversationRecord, MemberRecord } from "./records";
import { conversationTables } from "./tables";

/**
 * Joins both ids into the key under which a membership is looked up and updated, so user u1 in
 * conversation c1 is "c1:u1" and no search is needed.
 */
export function memberId(conversationId: string, userId: string): string {
  return `${conversationId}:${userId}`;
}

export function membershipOf(
  service: Service,
  conversationId: string,
  userId: string,
): MemberRecord | undefined {
  return conversationTables(service).members.get(memberId(conversationId, userId));
}

/** To strangers a conversation doesn't exist. */
export function seenConversation(
  service: Service,
  conversationId: string,
  userId: string,
): { conversation: ConversationRecord; member: MemberRecord } {
  const conversation = conversationTables(service).conversations.get(conversationId);
  const member = conversation && membershipOf(service, conversationId, userId);
  // An unknown conversation leaves the member undefined as well, so this one check covers both
  // cases. Both end in the same 404, and a stranger can't tell from the answer whether the id
  // exists.
  if (!member) throw new ApiFailure(404, "not_found", "That conversation isn't available to you.");
  return { conversation, member };
}

export function memberIdsOf(service: Service, conversationId: string): string[] {
  return conversationTables(service)
    .membersOf.list({ conversationId })
    .map(({ userId }) => userId);
}
