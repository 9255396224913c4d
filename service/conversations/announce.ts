/** Tells people's pages that a conversation isn't what it was. They ask for it again, or learn that it is gone. */
import { memberIdsOf } from "../rights/access";
import type { Service } from "../service";

export function announceConversation(service: Service, conversationId: string): void {
  announceTo(service, conversationId, memberIdsOf(service, conversationId));
}

export function announceTo(service: Service, conversationId: string, userIds: Iterable<string>): void {
  service.realtime.sendToUsers(userIds, { t: "conv.updated", conversationId });
}
