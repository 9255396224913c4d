/** What the call's screens say of the call as a whole. */
import { currentTexts } from "../../i18n/text";
import type { CallPhase, CallSecurity, CallState } from "../call-state";
import { formatCallClock } from "./call-clock";

/** The one that is missing here has its text in the catalogs. */
export const CALL_SECURITY_LABELS: Record<Exclude<CallSecurity, "waiting">, string> = {
  encrypted: "Encrypted call",
  verifying: "Checking encryption…",
  problem: "Encryption problem",
};

/** Whoever only listens sends no picture either. */
export const LISTENS_ONLY = "You can only listen in this voice channel";
/** Why one's microphone does nothing. */
export const SILENCED = "A moderator has muted you in this community";

const END_REASONS = new Map([
  ["declined", "Declined"],
  ["busy", "Busy on another call"],
  ["missed", "No answer"],
  ["lost", "The connection was lost"],
  ["answered elsewhere", "Answered on another device"],
  ["removed", "You're no longer in this call"],
  ["joined_elsewhere", "You joined this call on another device"],
  ["disconnected", "Disconnected"],
]);

function callEndReasonText(reason: string | null): string {
  return END_REASONS.get(reason ?? "") ?? "Call ended";
}

function callPermissionPromptText(video: boolean): string {
  const devices = video ? "your microphone and camera" : "your microphone";
  return `Allow ${devices} when Vantro asks…`;
}

const STATUS_TEXTS: Record<CallPhase, (call: CallState, now: number) => string> = {
  idle: () => "",
  incoming({ isGroup, subtitle, video }) {
    const text = currentTexts();
    if (isGroup) return subtitle ?? text("call_incoming");
    return text(video ? "call_incoming_video" : "call_incoming_voice");
  },
  outgoing({ askingPermission, video, alerted }) {
    if (askingPermission) return callPermissionPromptText(video);
    return alerted ? "Ringing…" : "Calling…";
  },
  connecting({ askingPermission, cameraOn, waitingForKey }) {
    if (askingPermission) return callPermissionPromptText(cameraOn);
    return waitingForKey ? "Getting the call's encryption key…" : "Connecting…";
  },
  reconnecting: () => "Reconnecting…",
  connected({ media, connectedAt }, now) {
    if (media === "stalled") return "Reconnecting media…";
    return connectedAt === null ? "Connected" : formatCallClock(now - connectedAt);
  },
  // Another reason leaves an error that is older than the end, such as that of a screen that couldn't be shared.
  ended: ({ error, endReason }) => (endReason === "error" && error) || callEndReasonText(endReason),
};

/** The call of a voice channel wears an icon in place of the channel's sign. */
export function callTitle({ title, voiceRoom }: Pick<CallState, "title" | "voiceRoom">): string {
  return voiceRoom ? title.replace(/^#/, "") : title;
}

export function callStatusText(call: CallState, now: number): string {
  return STATUS_TEXTS[call.phase](call, now);
}
