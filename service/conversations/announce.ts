/** Tells people's pages that a conversation isn't what it was. They ask for it again, or learn that it is gone. */
import type { Service } from "../service";
import { memberIdsOf } from "./access";

export function announceConversation(service: Service, conversationId: string): void {
  announceTo(service, conversationId, memberIdsOf(service, conversationId));
}

export function announceTo(service: Service, conversationId: string, userIds: Iterable<string>): void {
  service.realtime.sendToUsers(userIds, { t: "conv.updated", conversationId });
}
