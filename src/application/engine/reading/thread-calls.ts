/**
 * Who is named in a thread reads it there, and not at the end of its conversation: such a call counts until its thread was
 * seen.
 */
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";
import { type ThreadCall, threadMemory } from "../messages/thread-memory";

/** The thread that shows a message: a conversation's own timeline has no replies, and that of a forum no posts. */
export function threadOf(
  { state }: Engine,
  { id, conversationId, threadRootId }: LocalMessage,
): string | null {
  return threadRootId ?? (state.get().conversations[conversationId]?.format === "forum" ? id : null);
}

export function isSeenInThread(engine: Engine, { threadRootId, sortTs }: LocalMessage): boolean {
  return threadRootId !== null && sortTs <= (threadMemory(engine).seen.get(threadRootId) ?? 0);
}

export function isOpenCall(engine: Engine, messageId: string): boolean {
  return threadMemory(engine).calls.has(messageId);
}

export function callsIn(engine: Engine, conversationId: string): number {
  return openCalls(engine).filter((call) => call.conversationId === conversationId).length;
}

/** Newest first, of the conversations that are still there. */
export function openCalls(engine: Engine): ThreadCall[] {
  const { conversations } = engine.state.get();
  const calls = [...threadMemory(engine).calls.values()];
  return calls.filter(({ conversationId }) => conversationId in conversations).sort((a, b) => b.at - a.at);
}

export function noteCall(engine: Engine, message: LocalMessage, rootId: string): void {
  const { id: messageId, conversationId, sortTs: at } = message;
  threadMemory(engine).calls.set(messageId, { messageId, conversationId, rootId, at });
}

/** Gives those that it has ended. */
export function endCalls(engine: Engine, isOver: (call: ThreadCall) => boolean): ThreadCall[] {
  const { calls } = threadMemory(engine);
  const ended = [...calls.values()].filter(isOver);
  for (const { messageId } of ended) calls.delete(messageId);
  return ended;
}
