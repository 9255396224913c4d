/** What is said in conversations, as the service keeps it. */
import type { MessagePayload } from "../../contract/messages/message-payload";

/** What somebody has sent: a message, or a control, which changes one or tells something in passing. */
export interface EventRecord {
  id: string;
  conversationId: string;
  senderUserId: string;
  /** Whose words a program passes on, or who has asked it to speak. Who has blocked them doesn't hear it. */
  saidFor?: string;
  /** None for what a bot or a webhook says. */
  senderDeviceId: string | null;
  cls: "message" | "control";
  payload: MessagePayload;
  sentAt: number;
  serverTs: number;
  mentionAll: boolean;
  /** Clients take them for mentioned by name; the payload has only those who are. */
  calledByRole?: readonly string[];
  importedBy: string | null;
  /** The one person who sees it; null for everybody in the conversation. */
  onlyFor: string | null;
}

/** What changes a message, or tells something in passing. */
export interface ControlRecord extends EventRecord {
  /** The message whose words it replaces. */
  edited?: string;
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
  /** Whose reaction it is. */
  reactedBy?: string;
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
  saidFor?: string;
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
  saidFor?: string;
  serverTs: number;
}

/** A message names a file, or its preview. */
export interface FileUseRecord {
  /** The file's and the message's. */
  id: string;
  fileId: string;
  conversationId: string;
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
