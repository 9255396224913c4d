/** How a call went, as its entry in the conversation and the list of calls tell it. */

export type CallResult =
  | "ongoing"
  | "completed"
  | "missed"
  | "declined"
  | "busy"
  | "no_answer"
  | "cancelled"
  | "failed"
  /** A group call of which nobody knows who took part. */
  | "ended";

export interface CallOutcome {
  outcome: CallResult;
  startedBy: string;
  group: boolean;
  durationSec?: number;
  /** How many people took part. */
  joined?: number;
}

export interface CallLogEntry {
  callId: string;
  conversationId: string;
  video: boolean;
  at: number;
  outcome: CallResult;
  startedBy: string;
  group: boolean;
}
