/** What has arrived but can't be applied yet. */
import type { QueueItem } from "../../../../contract/messages/message-records";

/** Waits until the user has accepted the sender's changed security key. */
export interface HeldItem {
  queueId: number;
  senderUserId: string;
  item: QueueItem;
  heldAt: number;
}

/** A change to a message that hasn't arrived itself. */
export interface HeldControl {
  /** The control's own message id. */
  id: string;
  conversationId: string;
  /** The id of the missing message. */
  target: string;
  senderUserId: string;
  payloadJson: string;
  serverTs: number;
  /** This device's own, which the service hasn't answered yet: until then its time is this machine's. */
  isUnsent?: boolean;
  receivedAt: number;
}
