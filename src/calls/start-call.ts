/** The ways into a call: beginning one, joining one that goes on, and answering one that rings. */
import { describeConversation } from "../application/engine/describe-conversation";
import type { Engine } from "../application/engine/engine";
import { postCall, postJoin } from "./call-api";
import { CALL_ERROR_TEXTS, CallFailedError } from "./call-errors";
import { type CallManager, callManager } from "./call-manager";
import type { CallSession } from "./call-session";
import { type CallState, IDLE_CALL_STATE } from "./call-state";
import { isCallSupported } from "./call-support";
import { connectCall, enterCall, prepareDevices } from "./connect-call";
import { failCall, passOver } from "./end-call";
import { distributeKey, waitForKey } from "./keys/key-exchange";
import { openSession } from "./live-session";
import { connectionLost, watchPresence } from "./rejoin-call";

/** Rings the others, or enters a voice room. */
export async function startCall(engine: Engine, conversationId: string, video: boolean): Promise<void> {
  const calls = callManager(engine);
  if (isRingingFrom(calls, conversationId)) return await acceptCall(engine, video);
  passOver(calls);
  if (!calls.isFree) return;
  const place = describeConversation(engine, conversationId);
  const phase = place.voiceRoom ? "connecting" : "outgoing";
  await runCall(calls, { ...IDLE_CALL_STATE, ...place, phase, conversationId, video }, async (session) => {
    const { turn } = calls;
    calls.isOwn = true;
    if (hasChangedKey(engine, conversationId)) throw new CallFailedError(CALL_ERROR_TEXTS.KEY_CHANGED);
    const { microphone } = await openDevices(calls, session, video);
    if (microphone) throw new CallFailedError(CALL_ERROR_TEXTS.device("microphone", microphone));

    const request = postCall(engine, conversationId, video);
    const join = await enterCall(calls, request, ({ joinedExisting, call }) =>
      joinedExisting || call.voiceRoom ? "leave" : "end",
    );
    const { call, joinedExisting = false } = join;
    calls.handled.set(call.id, true);
    calls.isOwn = !joinedExisting;
    const isGroup = place.isGroup || (call.conversationType ?? "DM") !== "DM";
    calls.patch({ callId: call.id, alerted: Boolean(call.alertedAt), isGroup });
    for (const hear of calls.earlyNews) hear();
    turn.throwIfAborted();
    const key = joinedExisting ? await waitForKey(calls, call.id) : distributeKey(calls, call);
    await connectCall(calls, session, join, key);
  });
}

/** A call that goes on without this device. */
export async function joinCall(
  engine: Engine,
  conversationId: string,
  callId: string,
  video: boolean,
): Promise<void> {
  const calls = callManager(engine);
  if (!isCallSupported()) return;
  if (isRingingFrom(calls, conversationId)) return await acceptCall(engine, video);
  passOver(calls);
  if (!calls.isFree) return;
  calls.handled.set(callId, true);
  const place = describeConversation(engine, conversationId);
  const call = { ...IDLE_CALL_STATE, ...place, conversationId, callId, video };
  await answerCall(calls, call, video && !calls.silenceIn(call)?.cameraOff);
}

function isRingingFrom({ call }: CallManager, conversationId: string): boolean {
  return call.phase === "incoming" && call.conversationId === conversationId;
}

export async function acceptCall(engine: Engine, video?: boolean): Promise<void> {
  const calls = callManager(engine);
  const { call } = calls;
  if (call.phase !== "incoming" || !isCallSupported()) return;
  await answerCall(calls, call, video ?? call.video);
}

async function answerCall(calls: CallManager, call: CallState, camera: boolean): Promise<void> {
  const { callId } = call;
  if (!callId) return;
  await runCall(calls, { ...call, phase: "connecting", error: null }, async (session) => {
    await openDevices(calls, session, camera);
    const [join, key] = await Promise.all([
      enterCall(calls, postJoin(calls.engine, callId)),
      waitForKey(calls, callId),
    ]);
    await connectCall(calls, session, join, key);
  });
}

async function runCall(
  calls: CallManager,
  call: CallState,
  run: (session: CallSession) => Promise<void>,
): Promise<void> {
  const turn = calls.begin(call);
  watchPresence(calls);
  try {
    if (!isCallSupported()) throw new CallFailedError(CALL_ERROR_TEXTS.UNSUPPORTED);
    await run(openSession(calls, (reason) => connectionLost(calls, reason)));
  } catch (error) {
    failCall(calls, turn, error);
  }
}

async function openDevices(calls: CallManager, session: CallSession, camera: boolean) {
  calls.patch({ cameraOn: camera });
  const issues = await prepareDevices(calls, session, camera);
  // The user may have turned them off before they were there.
  const { micOn, cameraOn, listenOnly } = calls.call;
  calls.patch({
    micOn: micOn && !listenOnly && issues.microphone === null,
    cameraOn: cameraOn && issues.camera === null,
  });
  return issues;
}

/** Somebody in the conversation has a new security key that the user hasn't looked at. */
function hasChangedKey({ state }: Engine, conversationId: string): boolean {
  const { identityAlerts, conversations } = state.get();
  const members = conversations[conversationId]?.members ?? [];
  return identityAlerts.some(({ userId }) => members.some(({ id }) => id === userId));
}
