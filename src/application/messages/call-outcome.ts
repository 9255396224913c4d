/** How a call went, as its entry in the conversation and the list of calls tell it. */
import type { CallRecord } from "../../../contract/conversations/call-records";
import { pluralize } from "../../i18n/pluralize";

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

const MINUTE = 60;
const HOUR = 60 * MINUTE;

/** The reasons why the service ends a call that nobody wanted to end. */
const BREAKDOWNS: readonly (string | null)[] = ["error", "lost", "removed"];

type CallEnd = Pick<CallOutcome, "outcome" | "durationSec" | "joined">;

/** What a call was for this user. That it was declined on this device, the service may not say. */
export function callOutcomeOf(call: CallRecord, userId: string, declinedHere: boolean): CallOutcome {
  const { conversationType, createdBy: startedBy } = call;
  const group = Boolean(conversationType) && conversationType !== "DM";
  const endOf = group ? groupCallEnd : directCallEnd;
  const end: CallEnd = call.state === "ENDED" ? endOf(call, userId, declinedHere) : { outcome: "ongoing" };
  return { ...end, startedBy, group };
}

function groupCallEnd(call: CallRecord, userId: string, declinedHere: boolean): CallEnd {
  const { attended, answeredAt, createdBy, endReason } = call;
  if (!attended) return { outcome: "ended" };
  const joined = new Set(attended.map((attendance) => attendance.userId)).size;
  const own = attended.filter((attendance) => attendance.userId === userId);
  if (own.length > 0) {
    if (!answeredAt) return { outcome: "no_answer", joined };
    const seconds = own.reduce((sum, attendance) => sum + attendance.seconds, 0);
    return { outcome: "completed", durationSec: Math.max(0, seconds), joined };
  }
  if (declinedHere) return { outcome: "declined", joined };
  if (createdBy !== userId) return { outcome: "missed", joined };
  return { outcome: BREAKDOWNS.includes(endReason) ? "failed" : "cancelled", joined };
}

function directCallEnd(call: CallRecord, userId: string, declinedHere: boolean): CallEnd {
  const { answeredAt, endedAt, endReason, createdBy } = call;
  if (answeredAt) {
    if (!endedAt) return { outcome: "completed" };
    return { outcome: "completed", durationSec: Math.max(0, Math.floor((endedAt - answeredAt) / 1000)) };
  }
  if (createdBy !== userId) {
    return { outcome: declinedHere || endReason === "declined" ? "declined" : "missed" };
  }
  if (endReason === "declined" || endReason === "busy") return { outcome: endReason };
  if (endReason === "missed") return { outcome: "no_answer" };
  return { outcome: BREAKDOWNS.includes(endReason) ? "failed" : "cancelled" };
}

/** What is known of a call without its outcome. */
export function plainCallText(video: boolean): string {
  return video ? "Video call" : "Voice call";
}

export interface CallEntryTexts {
  title: string;
  detail: string | null;
  /** To be marked as something to answer. */
  missed: boolean;
}

export function callEntryTexts(
  info: CallOutcome | null | undefined,
  video: boolean,
  outgoing: boolean,
  starterName: string | null,
): CallEntryTexts {
  const call = `${info?.group ? "group " : ""}${video ? "video" : "voice"} call`;
  const directed = `${outgoing ? "Outgoing" : "Incoming"} ${call}`;
  if (!info) return { title: directed, detail: null, missed: false };

  const { outcome, group, durationSec, joined } = info;
  const subject = call.charAt(0).toUpperCase() + call.slice(1);
  const startedBy = group && !outgoing && starterName ? `Started by ${starterName}` : null;
  const entry = (title: string, detail = startedBy) => ({ title, detail, missed: outcome === "missed" });
  switch (outcome) {
    case "completed": {
      const duration = durationSec === undefined ? null : formatCallDuration(durationSec);
      const details = [duration, group ? joinedText(joined) : null, startedBy].filter(Boolean);
      return entry(group ? subject : directed, details.join(" · ") || null);
    }
    case "missed":
      return entry(`Missed ${call}`);
    case "declined":
      return entry(outgoing ? `${subject} declined` : `You declined a ${call}`);
    case "busy":
      return entry(`${subject} not answered`, "They were on another call");
    case "no_answer":
      return entry(group ? `${subject} · no one joined` : `${subject} · no answer`);
    case "cancelled":
      return entry(`Cancelled ${call}`);
    case "failed":
      return entry(`${subject} failed`, "The call couldn't be connected");
    case "ongoing":
      return entry(`${subject} in progress`);
    case "ended":
      return entry(`${subject} ended`);
  }
}

function joinedText(joined = 0): string | null {
  if (joined === 0) return null;
  return pluralize(joined, "person joined", "people joined");
}

/** The count of seconds is only told within the hour. */
export function formatCallDuration(duration: number): string {
  const whole = Math.max(0, Math.floor(duration));
  const hours = Math.floor(whole / HOUR);
  const minutes = Math.floor((whole % HOUR) / MINUTE);
  const seconds = hours > 0 ? 0 : whole % MINUTE;
  const parts = [hours > 0 && `${hours} h`, minutes > 0 && `${minutes} min`, seconds > 0 && `${seconds} s`];
  return parts.filter(Boolean).join(" ") || "0 s";
}
