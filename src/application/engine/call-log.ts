/** Calls as entries of their conversations, and the list of the latest calls. */
import { CallAnswer, CallListAnswer, type CallRecord } from "../../../contract/conversations/call-records";
import { ApiError } from "../api/api";
import { path, withQuery } from "../api/path";
import { activeDirectConversations } from "../lists/conversation-lists";
import { type CallLogEntry, type CallOutcome, callOutcomeOf, plainCallText } from "../messages/call-outcome";
import type { LocalMessage } from "../messages/local-message";
import { callEntryMessage } from "../messages/received-messages";
import { applyCallRecord } from "../state/state-changes";
import { keepUnchanged } from "../state/unchanged";
import { conversationChanges } from "./connection/record-changes";
import { type Engine, type EngineArea, engineMemory } from "./engine";
import { show, storeAndShow } from "./messages/message-status";
import { bumpSummary, refreshPreview } from "./reading/conversation-summaries";

const CALL_LOG_MAX = 50;
const CALLS_PER_CONVERSATION = 50;
/** Whoever called while the app was closed has most likely been talked to lately. */
const RECENT_CONVERSATIONS = 30;

/** The calls that this user has declined on this device, which the service may not know. */
const declined = engineMemory(() => new Set<string>());

export function noteDeclinedHere(engine: Engine, callId: string): void {
  declined(engine).add(callId);
}

/** Conversations that had a call before this device knew them. */
const unwritten = engineMemory(() => new Set<string>());

/** Brings the calls of a conversation up to date. What can't be loaded comes with the next call. */
export async function syncCalls(engine: Engine, conversationId: string): Promise<void> {
  const place = withQuery(path`/v1/conversations/${conversationId}/calls`, { limit: CALLS_PER_CONVERSATION });
  const answer = await engine.api.json("GET", place, CallListAnswer).catch(() => null);
  for (const call of answer?.calls.toReversed() ?? []) await noteCall(engine, call);
}

/** Calls that came during an absence are told nowhere else. */
export async function syncRecentCalls(engine: Engine): Promise<void> {
  const recent = activeDirectConversations(engine.state.get()).slice(0, RECENT_CONVERSATIONS);
  for (const { id } of recent) await syncCalls(engine, id);
}

/** Of a call that ended while this device was away, the entry still says that it goes on. */
async function endPastCalls(engine: Engine): Promise<void> {
  const { calls, conversations } = engine.state.get();
  const isPast = ({ conversationId, call }: LocalMessage) =>
    call?.info?.outcome === "ongoing" &&
    conversationId in conversations &&
    calls[conversationId]?.id !== call.callId;
  for (const { id, call } of await engine.store.findMessages(isPast, Number.POSITIVE_INFINITY)) {
    if (call && !engine.live.aborted) await endPastCall(engine, id, call.callId);
  }
}

async function endPastCall(engine: Engine, entryId: string, callId: string): Promise<void> {
  try {
    const { call } = await engine.api.json("GET", path`/v1/calls/${callId}`, CallAnswer);
    await noteCall(engine, call);
  } catch (error) {
    // Without an answer it is looked up again after the next absence.
    if (!(error instanceof ApiError) || error.status !== 404) return;
    const entry = await engine.store.message(entryId);
    const { video = false, info } = entry?.call ?? {};
    if (entry && info) {
      await writeEntry(engine, entry, { callId, video, info: { ...info, outcome: "ended" } }, false);
    }
  }
}

/** Voice rooms are always there, and so are no news. */
export async function noteCall(engine: Engine, call: CallRecord): Promise<void> {
  const { id, conversationId, voiceRoom, createdBy, createdAt, video } = call;
  if (voiceRoom) return;
  if (!engine.state.get().conversations[conversationId]) {
    unwritten(engine).add(conversationId);
    return;
  }
  const { userId } = engine.device;
  const info = callOutcomeOf(call, userId, declined(engine).has(id));
  const stored = await engine.store.message(`call-${id}`);
  const known = stored?.call?.info;
  // An answer may have been on its way while the call ended.
  if (known && info.outcome === "ongoing" && known.outcome !== "ongoing") return;
  if (stored?.call && keepUnchanged(known, info) === known) return;
  const entry = stored ?? entryOf(conversationId, id, video, createdBy, createdBy === userId, createdAt);
  await writeEntry(engine, entry, { callId: id, video, info }, stored === null);
}

/** A call that this user has just begun. */
export async function recordOwn(
  engine: Engine,
  callId: string,
  conversationId: string,
  video: boolean,
): Promise<void> {
  const { userId, deviceId } = engine.device;
  const entry = entryOf(conversationId, callId, video, userId, true, Date.now(), deviceId);
  if (!(await engine.store.insertMessageIfAbsent(entry))) return;
  show(engine, entry);
  await bumpSummary(engine, entry);
}

function entryOf(
  conversationId: string,
  callId: string,
  video: boolean,
  senderUserId: string,
  outgoing: boolean,
  createdAt: number,
  senderDeviceId = "",
): LocalMessage {
  const item = { messageId: callId, conversationId, senderUserId, senderDeviceId, createdAt, payload: {} };
  return { ...callEntryMessage(item, outgoing, callId, video, createdAt), text: plainCallText(video) };
}

async function writeEntry(
  engine: Engine,
  entry: LocalMessage,
  call: { callId: string; video: boolean; info: CallOutcome },
  isNew: boolean,
): Promise<void> {
  const { conversationId } = entry;
  const message = { ...entry, call };
  await storeAndShow(engine, message);
  if (isNew) await bumpSummary(engine, message);
  else await refreshPreview(engine, conversationId);
  const { outcome, startedBy, group } = call.info;
  const logged: CallLogEntry = {
    callId: call.callId,
    conversationId,
    video: call.video,
    at: entry.sortTs,
    outcome,
    startedBy,
    group,
  };
  engine.state.update((state) => {
    const others = state.callLog.filter(({ callId }) => callId !== call.callId);
    const callLog = [...others, logged].sort((one, other) => other.at - one.at).slice(0, CALL_LOG_MAX);
    return { ...state, callLog };
  });
}

export const CALL_LOG: EngineArea = {
  refreshed: (engine) => void endPastCalls(engine),
  entered(engine, conversations) {
    for (const { id } of conversations) if (unwritten(engine).delete(id)) void syncCalls(engine, id);
  },
  frames: {
    call: async (engine, { call }) => {
      const { conversationId } = call;
      const isKnown = conversationId in engine.state.get().conversations;
      // In a list that is on its way it still goes on.
      if (call.state === "ENDED" && isKnown) conversationChanges(engine).note(conversationId);
      engine.state.update((state) => applyCallRecord(state, call));
      await noteCall(engine, call);
    },
  },
};
