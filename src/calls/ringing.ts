/** Calls that come in, and what the service tells of the one that this device is in. */
import type { CallRecord } from "../../contract/conversations/call-records";
import { entryOf } from "../../contract/reading/entry-of";
import { describeConversation } from "../application/engine/describe-conversation";
import type { Engine } from "../application/engine/engine";
import { showCallNotice } from "../application/notifications/notices";
import { currentTexts } from "../i18n/text";
import { fetchCall, tellService } from "./call-api";
import { CALL_ERROR_TEXTS } from "./call-errors";
import { type CallManager, callManager } from "./call-manager";
import { IDLE_CALL_STATE } from "./call-state";
import { isCallSupported } from "./call-support";
import { finishCall } from "./end-call";
import { isInElsewhere, loadGoingCalls } from "./going-calls";
import { forgetCallKey } from "./keys/kept-call-key";
import { setMicrophone } from "./own-media";

/** Nobody waits longer for an answer. */
const RING_WINDOW_MS = 45_000;

/** `details` is the whole frame, whose further members depend on the event. */
type Details = Readonly<Record<string, unknown>>;
type CallEvent = (calls: CallManager, call: CallRecord, details: Details) => void;

const EVENTS: Readonly<Record<string, CallEvent>> = {
  ring: (calls, call, { from }) => ring(calls, call, nameIn(from)),
  ended(calls, call) {
    const reason = call.endReason ?? "ended";
    if (isCurrent(calls, call)) finishCall(calls, reason);
    else if (calls.call.callId === call.id && reason === "joined_elsewhere") {
      calls.patch({ endReason: reason });
    }
    // Who has begun it and goes on with another device is still the one who lets the others in, and may come back.
    if (call.state === "ENDED" || reason === "removed") void forgetCallKey(calls, call.id);
  },
  dismissed(calls, call) {
    if (isRinging(calls, call)) finishCall(calls, "answered elsewhere");
  },
  declined(calls, call, { reason }) {
    if (!isCurrent(calls, call) || calls.call.isGroup) return;
    finishCall(calls, reason === "busy" ? "busy" : "declined");
  },
  alerted(calls, call) {
    if (isCurrent(calls, call) && calls.call.phase === "outgoing") calls.patch({ alerted: true });
  },
  updated(calls, call) {
    if (!isRinging(calls, call)) return;
    if (isInElsewhere(calls.engine, call)) finishCall(calls, "answered elsewhere");
    else if (call.state === "ACTIVE" && calls.call.isGroup) calls.ringtone.stop();
  },
  moderated(calls, call, { action }) {
    if (!isCurrent(calls, call)) return;
    if (action === "mute") {
      void setMicrophone(calls, false);
      calls.patch({ notice: "A room manager muted your microphone. You can turn it on again." });
    } else if (action === "lower_hand") {
      calls.patch({ notice: "A room manager lowered your hand." });
    }
  },
};

export function callEvent(engine: Engine, event: string, call: CallRecord, details: Details): void {
  const calls = callManager(engine);
  if (event !== "ended" && call.voiceRoom && isCurrent(calls, call)) {
    calls.patch({ voiceRoom: true, hands: call.hands });
  }
  entryOf(EVENTS, event)?.(calls, call, details);
  if (event !== "ring" && isBeingStarted(calls, call)) {
    calls.earlyNews.push(() => callEvent(engine, event, call, details));
  }
}

function isCurrent(calls: CallManager, { id }: CallRecord): boolean {
  return !calls.isFree && calls.call.callId === id;
}

/** Perhaps: the service hasn't answered yet which call it is. */
function isBeingStarted({ isFree, call }: CallManager, { conversationId }: CallRecord): boolean {
  return !isFree && call.callId === null && call.conversationId === conversationId;
}

function isRinging(calls: CallManager, call: CallRecord): boolean {
  return isCurrent(calls, call) && calls.call.phase === "incoming";
}

function nameIn(from: unknown): string | null {
  const { displayName } = (from ?? {}) as { displayName?: unknown };
  return typeof displayName === "string" ? displayName : null;
}

function isDirect({ conversationType }: CallRecord): boolean {
  return (conversationType ?? "DM") === "DM";
}

function ring(calls: CallManager, record: CallRecord, givenName: string | null): void {
  const { engine } = calls;
  const { id, conversationId, createdBy, video } = record;
  if (calls.handled.has(id) || createdBy === engine.device.userId || record.state === "ENDED") return;
  if (!calls.isFree) {
    refuseWhileBusy(calls, record);
    return;
  }
  calls.handled.set(id, true);
  const place = describeConversation(engine, conversationId);
  const isGroup = place.isGroup || !isDirect(record);
  const caller = engine.state.get().users[createdBy]?.displayName || givenName || "Someone";
  const isSupported = isCallSupported();
  calls.begin({
    ...IDLE_CALL_STATE,
    phase: "incoming",
    callId: id,
    conversationId,
    title: isGroup ? place.title : caller,
    subtitle: isGroup ? currentTexts()("call_is_calling", { name: caller }) : null,
    colorIndex: place.colorIndex,
    video,
    isGroup,
    error: isSupported ? null : CALL_ERROR_TEXTS.UNSUPPORTED,
  });
  if (!isSupported) return;
  void tellService(engine, id, "alerted");
  calls.ringtone.start();
  const title = isGroup ? `${caller} · ${place.title}` : caller;
  showCallNotice(title, video, conversationId, engine.store.name);
}

function refuseWhileBusy(calls: CallManager, record: CallRecord): void {
  const { engine, turn } = calls;
  if (isBeingStarted(calls, record)) {
    // Both call each other at the same moment. The service lets this device's call join the other's; should the user
    // give up before that, the other's may ring.
    turn.addEventListener("abort", () => setTimeout(() => void recoverRinging(engine)), { once: true });
  } else if (isDirect(record)) {
    calls.handled.set(record.id, true);
    void tellService(engine, record.id, "decline", { reason: "busy" });
  }
}

/** This device has been away: it may have missed a call that still rings, or the end of its own. */
export async function catchUp(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  const { turn } = calls;
  const { callId } = calls.call;
  if (calls.isFree || !callId) return await recoverRinging(engine);
  void loadGoingCalls(engine);
  const call = await fetchCall(engine, callId).catch(() => undefined);
  if (call === undefined || turn.aborted) return;
  if (call === null || call.state === "ENDED") finishCall(calls, call?.endReason ?? "ended");
  else EVENTS.updated?.(calls, call, {});
}

async function recoverRinging(engine: Engine): Promise<void> {
  const calls = callManager(engine);
  const { userId } = engine.device;
  // What can't be had now is looked for again after the next interruption.
  for (const call of await loadGoingCalls(engine)) {
    const age = Date.now() - call.createdAt;
    const isIn = call.participants?.some((participant) => participant.userId === userId);
    const isWaiting = call.state === "RINGING" && !isIn && age >= 0 && age <= RING_WINDOW_MS;
    if (isWaiting && calls.isFree && isCallSupported()) ring(calls, call, null);
  }
}
