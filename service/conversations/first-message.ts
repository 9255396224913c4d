/**
 * Direct conversations before anybody has said anything in them. They are there for those alone who have opened them, and
 * only the first word settles whether its sender has to ask.
 */
import type { MessagePayload } from "../../contract/messages/message-payload";
import { openRequest, requestFor } from "../people/messaging-privacy";
import { checkMayAsk } from "../people/one-to-one";
import type { Access } from "../rights/access";
import { otherInDirect } from "../rights/direct";
import type { ConversationRecord } from "../rights/records";
import type { Service } from "../service";

export function isShownTo({ openedBy }: ConversationRecord, userId: string): boolean {
  return !openedBy || openedBy.includes(userId);
}

/**
 * The access as it is once this person has said that: whatever reaches the other begins the conversation, and a message
 * accepts the other's wish to write.
 */
export function accessAfterMessage(service: Service, access: Access, { type }: MessagePayload): Access {
  const { conversation, member } = access;
  const { id, openedBy } = conversation;
  if (openedBy && type !== "read") {
    checkMayAsk(service, member.userId, otherInDirect(id, member.userId) ?? "");
    const settled = requestFor(service, conversation, member.userId);
    return { ...access, conversation: { ...conversation, request: settled, openedBy: null } };
  }
  const request = openRequest(service, conversation, member.userId);
  const isAsked = request !== null && request.from !== member.userId;
  return isAsked && type === "text"
    ? { ...access, conversation: { ...conversation, request: null } }
    : access;
}
