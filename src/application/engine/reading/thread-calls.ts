/**
 * A call counts until its message was in sight, on any of the user's devices. Whoever has read on at the end of the
 * conversation may have missed it further up, or in a thread.
 */
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";
import { keepWaiting } from "../messages/keep-waiting";
import { type ThreadCall, threadMemory } from "../messages/thread-memory";
import { hearsCallsForAll, whoIsCalled } from "./mentioned";

/** The thread that shows a message: a conversation's own timeline has no replies, and that of a forum no posts. */
export function threadOf(
  { state }: Engine,
  { id, conversationId, threadRootId }: LocalMessage,
): string | null {
  return threadRootId ?? (state.get().conversations[conversationId]?.format === "forum" ? id : null);
}

/** Or where it calls the user, which may be further up than they have read. */
export function isSeenInThread(engine: Engine, message: LocalMessage): boolean {
  const { seen, calls } = threadMemory(engine);
  const rootId = threadOf(engine, message);
  const isInSeenThread = rootId !== null && message.sortTs <= (seen.get(rootId) ?? 0);
  return isInSeenThread || calls.get(message.id)?.isSeen === true;
}

export function isOpenCall(engine: Engine, messageId: string): boolean {
  return threadMemory(engine).calls.get(messageId)?.isSeen === false;
}

/** Newest first. */
export function callsIn(engine: Engine, conversationId: string): ThreadCall[] {
  return openCalls(engine).filter((call) => call.conversationId === conversationId);
}

/** Newest first. */
export function openCalls(engine: Engine): ThreadCall[] {
  const calls = [...threadMemory(engine).calls.values()].filter(({ isSeen }) => !isSeen);
  return calls
    .filter(({ isForAll, conversationId }) => !isForAll || hearsCallsForAll(engine, conversationId))
    .sort((a, b) => b.at - a.at);
}

export function seenCalls(engine: Engine): ThreadCall[] {
  return [...threadMemory(engine).calls.values()].filter(({ isSeen }) => isSeen);
}

/** For all who list threads, and over the next start. */
export function keepThreads(engine: Engine): void {
  engine.state.update((state) => ({ ...state, threadRev: state.threadRev + 1 }));
  void keepWaiting(engine);
}

export function noteCall(engine: Engine, message: LocalMessage): void {
  const { calls } = threadMemory(engine);
  const { id: messageId, conversationId, threadRootId, sortTs: at } = message;
  if (calls.has(messageId)) return;
  const isForAll = whoIsCalled(engine, message) === "all";
  const rootId = threadRootId ?? messageId;
  calls.set(messageId, { messageId, conversationId, rootId, at, isForAll, isSeen: false, wasShown: false });
  void keepWaiting(engine);
}

/** Whatever calls from that thread. */
export function noteShown(engine: Engine, rootId: string): void {
  const { calls } = threadMemory(engine);
  for (const [id, call] of calls) if (call.rootId === rootId) calls.set(id, { ...call, wasShown: true });
  void keepWaiting(engine);
}

/** It names the user no more. Answers whether they had still to see it. */
export function dropCall(engine: Engine, messageId: string): boolean {
  const wasOpen = isOpenCall(engine, messageId);
  if (threadMemory(engine).calls.delete(messageId)) void keepWaiting(engine);
  return wasOpen;
}

/** Gives those that it has ended. */
export function endCalls(engine: Engine, isSeen: (call: ThreadCall) => boolean): ThreadCall[] {
  const ended = openCalls(engine).filter(isSeen);
  for (const call of ended) threadMemory(engine).calls.set(call.messageId, { ...call, isSeen: true });
  if (ended.length > 0) void keepWaiting(engine);
  return ended;
}
