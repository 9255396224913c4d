/** Which threads the user follows, and how far they have seen each. Only this device knows it. */
import { isJsonObject } from "../../../../contract/reading/record";
import { type Engine, engineMemory } from "../engine";

const MOST_SEEN = 500;

export const threadMemory = engineMemory(() => ({
  /** By thread, the sort time of the newest reply that was seen. */
  seen: new Map<string, number>(),
  followed: new Set<string>(),
}));

/** As plain JSON. Of the threads seen, those seen last. */
export function rememberedThreads(engine: Engine) {
  const { seen, followed } = threadMemory(engine);
  return { seenThreads: Object.fromEntries([...seen].slice(-MOST_SEEN)), followedThreads: [...followed] };
}

/** Takes what `rememberedThreads` has answered in an earlier life of the page. */
export function restoreThreads(engine: Engine, seenThreads: unknown, followedThreads: unknown): void {
  const { seen, followed } = threadMemory(engine);
  for (const [rootId, upTo] of Object.entries(isJsonObject(seenThreads) ? seenThreads : {})) {
    if (typeof upTo === "number") seen.set(rootId, upTo);
  }
  for (const rootId of Array.isArray(followedThreads) ? followedThreads : []) {
    if (typeof rootId === "string") followed.add(rootId);
  }
}
