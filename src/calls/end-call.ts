/** The ways out of a call. */
import { ApiError } from "../application/api/api";
import { noteDeclinedHere } from "../application/engine/call-log";
import type { Engine } from "../application/engine/engine";
import { quitCall, tellService } from "./call-api";
import { CALL_ERROR_TEXTS, CallFailedError } from "./call-errors";
import { type CallManager, callManager, placeOf } from "./call-manager";
import { type CallState, IDLE_CALL_STATE } from "./call-state";
import { loadGoingCalls } from "./going-calls";

const ENDED_SHOWS_MS = 1500;
const FAILURE_SHOWS_MS = 4000;

export function hangUp(engine: Engine): void {
  const calls = callManager(engine);
  finishCall(calls, "hangup", { tell: true });
  // They know that it is over, and may write on below it at once.
  calls.patch({ minimized: true });
}

export function declineCall(engine: Engine): void {
  const calls = callManager(engine);
  const { phase, callId } = calls.call;
  if (phase !== "incoming" || !callId) return;
  noteDeclinedHere(engine, callId);
  void tellService(engine, callId, "decline", { reason: "declined" });
  finishCall(calls, "declined");
}

/** For whoever goes into another call while one rings: to its caller they are busy. */
export function passOver(calls: CallManager): void {
  const { phase, callId, isGroup } = calls.call;
  if (phase !== "incoming") return;
  if (callId && !isGroup) void tellService(calls.engine, callId, "decline", { reason: "busy" });
  finishCall(calls, "busy");
}

/** With `tell` the service hears of it from here; otherwise it knows already. */
export function finishCall(calls: CallManager, endReason: string, { tell = false } = {}): void {
  if (calls.isFree) return;
  const { phase, callId } = calls.call;
  if (callId) calls.handled.set(callId, true);
  if (phase === "incoming") {
    calls.begin(IDLE_CALL_STATE);
    return;
  }
  if (callId && tell) void quitCall(calls.engine, callId, wayOut(calls));
  calls.silence = endReason === "lost" || endReason === "disconnected" ? silenceOf(calls) : null;
  showEnd(calls, { endReason }, ENDED_SHOWS_MS);
}

function silenceOf({ call, wasMicrophoneOn }: CallManager): CallManager["silence"] {
  const { micOn, deafened, cameraOn } = call;
  const muted = !(deafened ? wasMicrophoneOn : micOn);
  return { place: placeOf(call), muted, deafened, cameraOff: !cameraOn };
}

/** The call that the signal stands for can't go on. */
export function failCall(calls: CallManager, turn: AbortSignal, error: unknown): void {
  if (turn.aborted) return;
  const { callId, isGroup, title, voiceRoom } = calls.call;
  const way = calls.isOwn && !isGroup ? "end" : "leave";
  if (callId) void quitCall(calls.engine, callId, way);
  const text = error instanceof CallFailedError ? error.message : CALL_ERROR_TEXTS.forApi(error);
  const failure = { title, voiceRoom, text };
  showEnd(calls, { endReason: "error", error: text, failure }, FAILURE_SHOWS_MS);
  // Only the answer may have been lost: then the others ring, and this device is to leave.
  if (!callId && error instanceof ApiError && error.isUnreachable) void loadGoingCalls(calls.engine);
}

function showEnd(calls: CallManager, end: Partial<CallState>, shownFor: number): void {
  calls.begin({
    ...calls.call,
    phase: "ended",
    participants: [],
    shares: [],
    watching: null,
    screenSharing: false,
    latencyMs: null,
    askingPermission: false,
    waitingForKey: false,
    peerReconnecting: false,
    ...end,
  });
  calls.later("reset", shownFor, () => {
    calls.begin(IDLE_CALL_STATE);
  });
}

/** The page goes away, and with it this device's part in the call. */
export function leaveOnUnload(engine: Engine): void {
  const calls = callManager(engine);
  const { phase, callId } = calls.call;
  if (callId && !calls.isFree && phase !== "incoming") void quitCall(engine, callId, wayOut(calls), true);
}

/** A call between two ends with one of them. The others of a group may stay, or may be about to come. */
function wayOut({ call, isOwn, engine }: CallManager): "leave" | "end" {
  const { voiceRoom, isGroup, conversationId, participants } = call;
  if (voiceRoom) return "leave";
  if (!isGroup) return "end";
  const known = engine.state.get().calls[conversationId ?? ""]?.participants ?? [];
  const hasOthers = [...participants, ...known].some(({ userId }) => userId !== engine.device.userId);
  return isOwn && !hasOthers ? "end" : "leave";
}
