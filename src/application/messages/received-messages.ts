/** The records that this device makes of what the service delivers. */
import {
  attachmentsFromPayload,
  type Mentions,
  type MessagePayload,
} from "../../../contract/messages/message-payload";
import type { QueueItem } from "../../../contract/messages/message-records";
import { plainCallText } from "./call-outcome";
import { type LocalMessage, untouched } from "./local-message";
import { buildRichContent } from "./rich/build";

/** What an item says of the message in it; messages from the history are given the same form. */
export type MessageItem = Pick<
  QueueItem,
  "messageId" | "conversationId" | "senderUserId" | "senderDeviceId" | "createdAt"
> &
  Partial<Pick<QueueItem, "kind">> & { payload: Pick<QueueItem["payload"], "sentAt"> };

const NOTHING: MessagePayload = { type: "text" };
const NOBODY: Mentions = { ids: [], all: false };

export function messageFromPayload(
  payload: MessagePayload,
  item: MessageItem,
  outgoing: boolean,
  serverTs: number,
  mentions: Mentions,
): LocalMessage {
  const rich = buildRichContent(payload);
  return {
    id: item.messageId,
    conversationId: item.conversationId,
    senderUserId: item.senderUserId,
    senderDeviceId: item.senderDeviceId,
    outgoing,
    kind: "text",
    // A title without words is all that was said.
    text: payload.text?.trim() ? payload.text : payload.animoji || rich?.title || "",
    replyToId: payload.replyTo ?? null,
    threadRootId: payload.threadRoot ?? null,
    mentions: mentions.ids,
    mentionAll: mentions.all,
    attachments: attachmentsFromPayload(payload),
    sentAt: item.payload.sentAt ?? serverTs,
    serverTs,
    sortTs: serverTs,
    status: outgoing ? "SENT" : "RECEIVED",
    ...untouched(),
    rich,
    forwarded: payload.forwarded === true,
    ...(item.kind === "envelope" && { sealed: true }),
  };
}

/** The entry of a call in its conversation. */
export function callEntryMessage(
  item: MessageItem,
  outgoing: boolean,
  callId: string,
  video: boolean,
  serverTs: number,
): LocalMessage {
  return {
    ...messageFromPayload(NOTHING, item, outgoing, serverTs, NOBODY),
    id: `call-${callId}`,
    kind: "call",
    text: plainCallText(video),
    call: { callId, video },
  };
}

/** Stands in for a message that nobody can vouch for. */
export function undecryptableRecord(item: MessageItem, errorText: string): LocalMessage {
  return {
    ...messageFromPayload(NOTHING, item, false, item.createdAt, NOBODY),
    kind: "undecryptable",
    text: "This message couldn't be verified or decrypted and was discarded.",
    errorText,
  };
}

export function newerVersionRecord(item: MessageItem, errorText: string): LocalMessage {
  return {
    ...undecryptableRecord(item, errorText),
    text: "This message was sent from a newer version of Vantro and can't be shown here.",
  };
}
