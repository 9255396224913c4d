/** The threads that the user takes part in, and how far they have seen them. This page remembers it. */
import { compareMessages, type LocalMessage } from "../messages/local-message";
import { listThreadActivity, type ThreadActivityEntry } from "../messages/threads";
import { type Engine, engineMemory } from "./engine";

const MOST_FOLLOWED = 500;

const memory = engineMemory(() => ({
  /** By thread, the sort time of the newest reply that was seen. */
  seen: new Map<string, number>(),
  followed: new Set<string>(),
}));

export async function threadActivity(engine: Engine): Promise<ThreadActivityEntry[]> {
  const { seen, followed } = memory(engine);
  const replies = await engine.store.threadReplies();
  const rootIds = new Set(replies.flatMap(({ threadRootId }) => threadRootId ?? []));
  const roots = await Promise.all([...rootIds].map((id) => engine.store.message(id)));
  const known = roots.flatMap((root) => (root ? [[root.id, root] as const] : []));
  return listThreadActivity(replies, new Map(known), seen, followed);
}

export function setFollowed(engine: Engine, rootId: string, on: boolean): void {
  const { followed } = memory(engine);
  followed.delete(rootId);
  if (on) followed.add(rootId);
  const [oldest] = followed;
  if (oldest !== undefined && followed.size > MOST_FOLLOWED) followed.delete(oldest);
  bumpThreads(engine);
}

export function isFollowed(engine: Engine, rootId: string): boolean {
  return memory(engine).followed.has(rootId);
}

/** Answers whether there was anything new to see. */
export async function markThreadSeen(engine: Engine, rootId: string): Promise<boolean> {
  const { seen } = memory(engine);
  const replies = (await engine.store.threadReplies()).filter(({ threadRootId }) => threadRootId === rootId);
  const newest = replies.reduce<LocalMessage | null>(
    (last, reply) => (last && compareMessages(last, reply) > 0 ? last : reply),
    null,
  );
  if (!newest || (seen.get(rootId) ?? 0) >= newest.sortTs) return false;
  seen.set(rootId, newest.sortTs);
  bumpThreads(engine);
  return true;
}

function bumpThreads({ state }: Engine): void {
  state.update((current) => ({ ...current, threadRev: current.threadRev + 1 }));
}
