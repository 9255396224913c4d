/** The threads that the user takes part in, and how far they have seen them. */
import { askFor, backupCopies } from "../../history/backup-copies";
import type { LocalMessage } from "../../messages/local-message";
import { listThreadActivity, type ThreadActivityEntry } from "../../messages/threads";
import type { Engine } from "../engine";
import { keepThreads } from "../reading/thread-calls";
import { threadMemory } from "./thread-memory";

const MOST_FOLLOWED = 500;

export async function threadActivity(engine: Engine): Promise<ThreadActivityEntry[]> {
  const { store } = engine;
  const copies = backupCopies(engine);
  const { seen, followed } = threadMemory(engine);
  for (;;) {
    const known = [...copies.threadReplies(), ...(await store.threadReplies())];
    const replies = [...new Map(known.map((reply) => [reply.id, reply])).values()];
    const roots = new Map<string, LocalMessage>();
    for (const { threadRootId } of replies) {
      const root = threadRootId && ((await store.message(threadRootId)) ?? copies.get(threadRootId));
      if (root) roots.set(root.id, root);
    }
    const entries = listThreadActivity(replies, roots, seen, followed);
    const listed = new Set(entries.map(({ rootId }) => rootId));
    const shown = [...roots.values(), ...replies].filter((message) =>
      listed.has(message.threadRootId ?? message.id),
    );
    if (!(await askFor(engine, shown))) return entries;
  }
}

export function setFollowed(engine: Engine, rootId: string, on: boolean): void {
  const { followed } = threadMemory(engine);
  followed.delete(rootId);
  if (on) followed.add(rootId);
  const [oldest] = followed;
  if (oldest !== undefined && followed.size > MOST_FOLLOWED) followed.delete(oldest);
  keepThreads(engine);
}

export function isFollowed(engine: Engine, rootId: string): boolean {
  return threadMemory(engine).followed.has(rootId);
}
