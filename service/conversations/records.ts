/** Conversations, who is in them, and what is said there, as the service keeps them. */
import type { MessagePayload } from "../../src/application/messages/message-payload";
import type { ChannelSettings } from "../communities/records";

export interface ConversationRecord {
  id: string;
  type: "DM" | "GROUP" | "CHANNEL";
  /** The community of a channel. */
  orgId: string | null;
  name: string | null;
  topic: string | null;
  archived: boolean;
  photoRev: number | null;
  createdAt: number;
  updatedAt: number;
  channel: ChannelSettings | null;
  /** Stands on a direct conversation until the person who was written to accepts it. */
  request: RequestRecord | null;
}

export interface RequestRecord {
  from: string;
  /** How many messages have gone out so far. */
  sent: number;
}

export interface MemberRecord {
  /** The conversation's and the user's. */
  id: string;
  conversationId: string;
  type: ConversationRecord["type"];
  userId: string;
  role: "ADMIN" | "MEMBER";
  joinedAt: number;
  /** The server time up to which the member has read. */
  readUpTo: number;
  /** Some messages here are for this member alone. */
  hasOwnMessages: boolean;
  /** This person has declined the request, or had blocked who wrote: to them there is no such conversation. */
  isHidden: boolean;
}

/** What somebody has sent: a message, or a control, which changes one or tells something in passing. */
export interface EventRecord {
  id: string;
  conversationId: string;
  senderUserId: string;
  /** None for what a bot or a webhook says. */
  senderDeviceId: string | null;
  cls: "message" | "control";
  payload: MessagePayload;
  sentAt: number;
  serverTs: number;
  mentionAll: boolean;
  importedBy: string | null;
  /** The one person who sees it; null for everybody in the conversation. */
  onlyFor: string | null;
}

export interface MessageRecord extends EventRecord {
  cls: "message";
  deleted: boolean;
  /** Whose devices have it, as far as the sender was told. */
  deliveredTo: string[];
}

/** The newest time that a conversation has given. */
export interface ClockRecord {
  id: string;
  lastTs: number;
}

/** What holds of a message or a conversation now. A later change of the same kind takes the place of the earlier. */
export interface ChangeRecord {
  /** The target's, the kind of change and whose it is. */
  id: string;
  conversationId: string;
  /** A message, or the conversation. */
  target: string;
  /** Such as "edit" or "reaction 👍". */
  kind: string;
  event: EventRecord;
}

/** A message's place in one of the lists that are read on their own, such as the pinned messages. */
export interface ShelfRecord {
  /** The message's and the shelf's, so that the order is that of the messages. */
  id: string;
  conversationId: string;
  shelf: string;
  onlyFor: string | null;
  serverTs: number;
  senderUserId: string;
  messageId: string;
}

export interface ThreadRecord {
  /** Of the message that began it, or of this person's own copy. */
  id: string;
  conversationId: string;
  onlyFor: string | null;
  /** Who began it. */
  senderUserId: string;
  /** Of the last reply. */
  serverTs: number;
  replyCount: number;
}

export interface MentionRecord {
  id: string;
  conversationId: string;
  /** The member who is called, or the conversation when everybody is. */
  called: string;
  senderUserId: string;
  serverTs: number;
}

/** Waits until a device has acknowledged it. */
export interface QueueRecord {
  /** The device's and the number. */
  id: string;
  deviceId: string;
  /** The same for all devices that are told the same. */
  number: number;
  kind: "message" | "receipt";
  messageId: string;
  /** Who sent the message, or who has received it. */
  senderUserId: string;
  createdAt: number;
}
