/** Messages for tests, which name only what they are about. */
import { type LocalMessage, untouched } from "../application/messages/local-message";

export function makeMessage(id: string, sortTs: number, given: Partial<LocalMessage> = {}): LocalMessage {
  return {
    id,
    conversationId: "c1",
    senderUserId: "anna",
    senderDeviceId: "phone",
    outgoing: false,
    kind: "text",
    text: `Message ${id}`,
    replyToId: null,
    threadRootId: null,
    mentions: [],
    mentionAll: false,
    attachments: [],
    sentAt: sortTs,
    serverTs: sortTs,
    sortTs,
    status: given.outgoing ? "SENT" : "RECEIVED",
    ...untouched(),
    rich: null,
    forwarded: false,
    ...given,
  };
}
