/**
 * How the devices of a call come to its key. The one that starts the call makes the key and sends it to the conversation;
 * whoever joins without it asks. A key counts only from somebody who may have it.
 */
import type { CallRecord } from "../../../contract/conversations/call-records";
import { noteCall, recordOwn } from "../../application/engine/call-log";
import type { Engine, ReceivedControl } from "../../application/engine/engine";
import { sendControlNow } from "../../application/engine/messages/post-message";
import { fetchCall } from "../call-api";
import { CALL_ERROR_TEXTS, CallFailedError } from "../call-errors";
import { type CallManager, callManager, pause } from "../call-manager";
import { failCall } from "../end-call";
import { type CallKey, makeCallKey } from "./call-keys";
import { keepCallKey } from "./kept-call-key";

const KEY_WAIT_MS = 10_000;

/** Answers the key at once: the others get it while this device connects. */
export function distributeKey(calls: CallManager, { id, conversationId, video }: CallRecord): string {
  const { engine, turn } = calls;
  const key = makeCallKey();
  const made = { callId: id, conversationId, fromUserId: engine.device.userId, key };
  calls.keys.accept(made);
  keepForReturn(calls, made);
  sendKey(engine, id, conversationId, video, key).catch(() =>
    failCall(calls, turn, new CallFailedError(CALL_ERROR_TEXTS.KEY_NOT_SENT)),
  );
  // The service's own record of the call makes up for it.
  if (!calls.call.voiceRoom) recordOwn(engine, id, conversationId, video).catch(() => {});
  return key;
}

/** Others in a voice room may hand the key out too, and a call between two ends with the page. */
function keepForReturn({ call, engine }: CallManager, key: CallKey): void {
  if (call.isGroup && !call.voiceRoom) void keepCallKey(engine, key);
}

function sendKey(engine: Engine, callId: string, conversationId: string, video: boolean, e2eeKey: string) {
  return sendControlNow(engine, conversationId, { type: "call_invite", callId, video, e2eeKey });
}

export async function waitForKey(calls: CallManager, callId: string): Promise<string> {
  const { keys, pacer, turn } = calls;
  const deadline = Date.now() + KEY_WAIT_MS;
  for (;;) {
    const known = keys.get(callId);
    const timeLeft = known ? 0 : deadline - Date.now();
    calls.patch({ waitingForKey: timeLeft > 0 });
    if (known) {
      keepForReturn(calls, known);
      return known.key;
    }
    if (timeLeft <= 0) throw new CallFailedError(CALL_ERROR_TEXTS.NO_KEY);
    // The next request, or the key itself, may still come in time.
    if (pacer.shouldRequest(callId)) requestKey(calls.engine, callId).catch(() => {});
    await Promise.race([keys.arrival(), pause(Math.min(timeLeft, pacer.untilRequest(callId)), turn)]);
    turn.throwIfAborted();
  }
}

async function requestKey(engine: Engine, callId: string): Promise<void> {
  const call = await fetchCall(engine, callId);
  if (!call || call.state === "ENDED") return;
  await sendControlNow(engine, call.conversationId, { type: "call_key_request", callId });
}

export async function receiveKey(engine: Engine, control: ReceivedControl): Promise<void> {
  const { payload, conversationId, senderUserId } = control;
  const { callId, e2eeKey } = payload;
  if (!callId) return;
  const call = await fetchCall(engine, callId);
  if (!call || call.conversationId !== conversationId) return;
  if (e2eeKey && call.state !== "ENDED" && maySendKey(call, senderUserId)) {
    callManager(engine).keys.accept({ callId, conversationId, fromUserId: senderUserId, key: e2eeKey });
  }
  if (call.createdBy === senderUserId) await noteCall(engine, call);
}

/** Voice rooms belong to nobody, so that whoever is in one lets the next one in. */
function maySendKey(call: CallRecord, userId: string): boolean {
  return call.createdBy === userId || isInVoiceRoom(call, userId);
}

function isInVoiceRoom({ voiceRoom, participants = [] }: CallRecord, userId: string): boolean {
  return voiceRoom && participants.some((participant) => participant.userId === userId);
}

export async function answerKeyRequest(engine: Engine, control: ReceivedControl): Promise<void> {
  const { payload, conversationId } = control;
  const { callId } = payload;
  const calls = callManager(engine);
  const known = callId ? calls.keys.get(callId) : null;
  if (!callId || known?.conversationId !== conversationId) return;
  const { userId } = engine.device;
  const isRoomHere = calls.call.voiceRoom && calls.call.callId === callId;
  if ((known.fromUserId !== userId && !isRoomHere) || !calls.pacer.shouldAnswer(callId)) return;
  const call = await fetchCall(engine, callId);
  if (!call || call.state === "ENDED") return;
  const isOwn = known.fromUserId === userId && call.createdBy === userId;
  if (isOwn || isInVoiceRoom(call, userId)) {
    await sendKey(engine, callId, conversationId, call.video, known.key);
  }
}
