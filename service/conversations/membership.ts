/** Opening conversations, and letting people in and out. */
import { memberId, membershipOf, newMember, putMember } from "../rights/access";
import { directId } from "../rights/direct";
import type { ConversationRecord, MemberRecord } from "../rights/records";
import type { Service } from "../service";
import { announceConversation, announceTo } from "./announce";
import { removeConversation } from "./ending";
import { conversationTables, lastTime } from "./tables";

type NewConversation = Pick<ConversationRecord, "id" | "type" | "name"> & Partial<ConversationRecord>;

export function openConversation(
  service: Service,
  conversation: NewConversation,
  members: readonly Pick<MemberRecord, "userId" | "role" | "wayIn">[],
): ConversationRecord {
  const now = service.now();
  return service.store.together(() => {
    const opened = conversationTables(service).conversations.put({
      orgId: null,
      topic: null,
      archived: false,
      photoRev: null,
      channel: null,
      request: null,
      createdAt: now,
      updatedAt: now,
      ...conversation,
    });
    for (const { userId, ...as } of members) letIn(service, opened, userId, as);
    return opened;
  });
}

export function letIn(
  service: Service,
  conversation: ConversationRecord,
  userId: string,
  as: Partial<Pick<MemberRecord, "role" | "wayIn" | "closedUpTo">> = {},
): void {
  putMember(service, { ...newMember(conversation, userId, lastTime(service, conversation.id)), ...as });
}

/** Brings back the conversation with somebody whom the person had declined, or blocked before it began. */
export function showDirect(service: Service, userId: string, otherId: string): void {
  const conversationId = directId(userId, otherId);
  const member = membershipOf(service, conversationId, userId);
  if (!member?.isHidden) return;
  const { conversations, members, history } = conversationTables(service);
  members.update(member.id, { isHidden: false });
  const isEmpty = history.list({ conversationId, onlyFor: null }, { limit: 1 }).length === 0;
  // What was said meanwhile has reached nobody, so for this person it still has to begin.
  if (isEmpty) conversations.update(conversationId, { openedBy: [otherId] });
  else announceTo(service, conversationId, [userId]);
}

/** The last one out of a group takes it with them, and it never stays without somebody who leads it. */
export function leaveGroup(service: Service, conversationId: string, userId: string): void {
  const { members, membersOf } = conversationTables(service);
  service.store.together(() => {
    members.remove(memberId(conversationId, userId));
    const rest = membersOf.list({ conversationId });
    const [eldest] = rest;
    if (!eldest) removeConversation(service, conversationId);
    else if (!rest.some(({ role }) => role === "ADMIN")) members.update(eldest.id, { role: "ADMIN" });
  });
  announceTo(service, conversationId, [userId]);
  announceConversation(service, conversationId);
}
