/** Which threads the user follows, how far they have seen each, and where they are called. Only this device knows it. */
import * as v from "valibot";
import { isJsonObject } from "../../../../contract/reading/record";
import { type Engine, engineMemory } from "../engine";

const MOST_SEEN = 500;
const MOST_CALLS = 500;

/** A message that calls the user. */
const ThreadCall = v.object({
  messageId: v.string(),
  conversationId: v.string(),
  /** Of its thread, or of the one that it could begin. */
  rootId: v.string(),
  at: v.number(),
  /** With everybody, and not by name. */
  isForAll: v.optional(v.boolean(), false),
  /** The service counts the call until its conversation is read. */
  isSeen: v.optional(v.boolean(), false),
  /** The user was led to where its thread begins. */
  wasShown: v.optional(v.boolean(), false),
});
export type ThreadCall = v.InferOutput<typeof ThreadCall>;

export const threadMemory = engineMemory(() => ({
  /** By thread, the sort time of the newest reply that was seen. */
  seen: new Map<string, number>(),
  followed: new Set<string>(),
  /** By message. */
  calls: new Map<string, ThreadCall>(),
}));

/** As plain JSON. Of the threads seen, those seen last. */
export function rememberedThreads(engine: Engine) {
  const { seen, followed, calls } = threadMemory(engine);
  const { local } = engine.state.get();
  const isCounted = ({ conversationId, at, isSeen }: ThreadCall) =>
    !isSeen || at > (local[conversationId]?.readUpTo ?? 0);
  return {
    seenThreads: Object.fromEntries([...seen].slice(-MOST_SEEN)),
    followedThreads: [...followed],
    threadCalls: [...calls.values()].filter(isCounted).slice(-MOST_CALLS),
  };
}

type Remembered = ReturnType<typeof rememberedThreads>;

/** Takes what `rememberedThreads` has answered in an earlier life of the page. */
export function restoreThreads(
  engine: Engine,
  { seenThreads, followedThreads, threadCalls }: Partial<Record<keyof Remembered, unknown>>,
): void {
  const { seen, followed, calls } = threadMemory(engine);
  for (const call of Array.isArray(threadCalls) ? threadCalls : []) {
    const { success, output } = v.safeParse(ThreadCall, call);
    if (success) calls.set(output.messageId, output);
  }
  for (const [rootId, upTo] of Object.entries(isJsonObject(seenThreads) ? seenThreads : {})) {
    if (typeof upTo === "number") seen.set(rootId, upTo);
  }
  for (const rootId of Array.isArray(followedThreads) ? followedThreads : []) {
    if (typeof rootId === "string") followed.add(rootId);
  }
}
