/**
 * Who is named in a thread reads it there, and not at the end of its conversation: such a call counts until its thread was
 * seen. Any other counts until its conversation was read, and Activity leads to it until it was in sight.
 */
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";
import { keepWaiting } from "../messages/keep-waiting";
import { type ThreadCall, threadMemory } from "../messages/thread-memory";

/** The thread that shows a message: a conversation's own timeline has no replies, and that of a forum no posts. */
export function threadOf(
  { state }: Engine,
  { id, conversationId, threadRootId }: LocalMessage,
): string | null {
  return threadRootId ?? (state.get().conversations[conversationId]?.format === "forum" ? id : null);
}

export function isSeenInThread(engine: Engine, message: LocalMessage): boolean {
  const rootId = threadOf(engine, message);
  return rootId !== null && message.sortTs <= (threadMemory(engine).seen.get(rootId) ?? 0);
}

export function isOpenCall(engine: Engine, messageId: string): boolean {
  return threadMemory(engine).calls.get(messageId)?.isSeen === false;
}

/** In its threads. */
export function callsIn(engine: Engine, conversationId: string): number {
  return openCalls(engine).filter((call) => call.conversationId === conversationId && call.rootId).length;
}

/** Newest first. */
export function openCalls(engine: Engine): ThreadCall[] {
  const calls = [...threadMemory(engine).calls.values()];
  return calls.filter(({ isSeen }) => !isSeen).sort((a, b) => b.at - a.at);
}

export function seenCalls(engine: Engine): ThreadCall[] {
  return [...threadMemory(engine).calls.values()].filter(({ isSeen }) => isSeen);
}

/** For all who list threads, and over the next start. */
export function keepThreads(engine: Engine): void {
  engine.state.update((state) => ({ ...state, threadRev: state.threadRev + 1 }));
  void keepWaiting(engine);
}

export function noteCall(engine: Engine, message: LocalMessage, rootId: string | null): void {
  const { id: messageId, conversationId, sortTs: at } = message;
  threadMemory(engine).calls.set(messageId, { messageId, conversationId, rootId, at, isSeen: false });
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
