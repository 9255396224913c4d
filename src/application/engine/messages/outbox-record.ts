/** A message, or a change to one, on its way to the service. */
export interface OutboxRecord {
  messageId: string;
  conversationId: string;
  cls: "message" | "control";
  payloadJson: string;
  createdAt: number;
  /** Failures so far that a later attempt may mend. */
  attempts: number;
  /** 0 sends it at once. */
  nextAttemptAt: number;
  /** The same moment as a time of `performance.now()`. */
  waitsUntil?: number;
  lastError: string | null;
  /** Set when only this account's other devices are to hear of it. */
  audience?: "self";
  /** The conversation shows the message, and with it how the sending goes. */
  visible: boolean;
  held: boolean;
}
