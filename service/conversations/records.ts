/** Conversations, who is in them, and what is said there, as the service keeps them. */
import type { SentPayload } from "../../src/application/messages/message-payload";

export interface ConversationRecord {
  id: string;
  type: "DM" | "GROUP" | "CHANNEL";
  name: string | null;
  topic: string | null;
  archived: boolean;
  createdAt: number;
  updatedAt: number;
}

export interface MemberRecord {
  /** The conversation's and the user's. */
  id: string;
  conversationId: string;
  userId: string;
  role: "ADMIN" | "MEMBER";
  joinedAt: number;
  /** The server time up to which the member has read. */
  readUpTo: number;
}

export interface MessageRecord {
  id: string;
  conversationId: string;
  senderUserId: string;
  /** None for what a bot or a webhook says. */
  senderDeviceId: string | null;
  cls: "message" | "control";
  payload: SentPayload;
  sentAt: number;
  serverTs: number;
  mentionAll: boolean;
  importedBy: string | null;
  /** The message that a control changes. */
  target: string | null;
  threadRoot: string | null;
  /** Only the sender's own devices hear of it. */
  isPrivate: boolean;
}

export function describeMessage(message: MessageRecord) {
  const { target, threadRoot, isPrivate, ...described } = message;
  return described;
}

/** Waits until a device has acknowledged it. */
export interface QueueRecord {
  id: number;
  deviceId: string;
  kind: "message" | "receipt";
  messageId: string;
  /** Who sent the message, or who has received it. */
  senderUserId: string;
  createdAt: number;
}
