/** Pages of a conversation's past, as the service keeps them, taken into the device's own records. */
import * as v from "valibot";
import { MessagePage, ServerMessage } from "../../../../contract/messages/message-records";
import { integer, record } from "../../../../contract/reading/record";
import { path, withQuery } from "../../api/path";
import { compareMessages, type LocalMessage } from "../../messages/local-message";
import { ReadableError } from "../../readable-error";
import { hasServerFeature } from "../../state/server-features";
import { ensureSenders } from "../connection/people";
import { SharedLoads } from "../connection/shared-load";
import { type Engine, engineMemory } from "../engine";
import { countVotes } from "./page-votes";
import { ingest } from "./receive";

export const HISTORY_PAGE_SIZE = 60;
const COLLECTION_PAGE_SIZE = 50;
const THREAD_COUNTS = 100;

/** A place in the history, between two messages. */
export interface HistoryCursor {
  serverTs: number;
  id: string;
}

/** What is asked for: the newest messages, those before a place, or those around a message. */
export type HistoryRange = { before?: number | null; beforeId?: string; around?: string };

export async function fetchHistory(
  engine: Engine,
  conversationId: string,
  { before, beforeId, around }: HistoryRange,
): Promise<MessagePage> {
  const isCollection = around === undefined && hasCollections(engine);
  const place = isCollection
    ? path`/v2/conversations/${conversationId}/message-collections`
    : path`/v2/conversations/${conversationId}/messages`;
  const kind = isCollection ? "main" : null;
  const query = { kind, limit: HISTORY_PAGE_SIZE, before, beforeId, around };
  const page = await engine.api.json("GET", withQuery(place, query), MessagePage);
  if (around !== undefined && !page.messages.some(({ id }) => id === around)) throw notAvailable();
  await ingestPage(engine, page.messages, page.changes);
  // Names are drawn with the messages, not a moment later.
  await ensureSenders(engine, page.messages);
  return page;
}

export function notAvailable(): ReadableError {
  return new ReadableError("That message is no longer available.");
}

export function hasCollections({ state }: Engine): boolean {
  return hasServerFeature(state.get(), "message-collections");
}

/** The service answers newest first, and records must be there before what changes them. */
export async function ingestPage(
  engine: Engine,
  messages: readonly ServerMessage[],
  changes: readonly ServerMessage[],
): Promise<void> {
  const draw = engine.state.hold();
  try {
    for (const message of [...messages].reverse()) await ingest(engine, message, { history: true });
    const others = await countVotes(engine, changes);
    for (const change of others) await ingest(engine, change, { history: true });
  } finally {
    draw();
  }
}

/** The device's copies of messages, in display order. */
export async function storedCopies(
  engine: Engine,
  messages: readonly { id: string }[],
): Promise<LocalMessage[]> {
  const ids = new Set(messages.map(({ id }) => id));
  const copies = await Promise.all([...ids].map((id) => engine.store.message(id)));
  return copies.filter((copy) => copy !== null).sort(compareMessages);
}

const ThreadCount = record({
  rootId: v.string(),
  replyCount: integer,
  lastReplyTs: v.nullish(v.number()),
});
export type ThreadCount = v.InferOutput<typeof ThreadCount>;

const CollectionPage = record({
  ...MessagePage.entries,
  /** Messages that the page's own are about, like the roots of threads. */
  context: v.optional(v.array(ServerMessage), []),
  threads: v.optional(v.array(ThreadCount), []),
});

export type CollectionKind = "pins" | "thread" | "threads" | "media" | "files";

export interface MessageCollection {
  messages: LocalMessage[];
  context: LocalMessage[];
  threads: ThreadCount[];
  more: boolean;
  nextCursor: HistoryCursor | null;
}

/** Messages of one kind, newest first on the service, given in display order. */
export async function messageCollection(
  engine: Engine,
  conversationId: string,
  kind: CollectionKind,
  before: HistoryCursor | null = null,
  root?: string,
): Promise<MessageCollection> {
  const query = { kind, limit: COLLECTION_PAGE_SIZE, before: before?.serverTs, beforeId: before?.id, root };
  const place = withQuery(path`/v2/conversations/${conversationId}/message-collections`, query);
  const page = await engine.api.json("GET", place, CollectionPage);
  const { messages, changes, context, threads, more, nextCursor = null } = page;
  if ([...messages, ...changes, ...context].some((message) => message.conversationId !== conversationId)) {
    throw new ReadableError("This collection contains a message from another conversation.");
  }
  // Without it the next page would begin somewhere else.
  if (more !== (nextCursor !== null)) throw new ReadableError("Incomplete message collection cursor");
  const newestFirst = (one: ServerMessage, other: ServerMessage) => other.serverTs - one.serverTs;
  await ingestPage(engine, [...messages, ...context].sort(newestFirst), changes);
  void ensureSenders(engine, messages);
  return {
    messages: await storedCopies(engine, messages),
    context: await storedCopies(engine, context),
    threads,
    more,
    nextCursor,
  };
}

const countLoads = engineMemory(() => new SharedLoads<void>());

/** How many replies each thread has. What can't be loaded stays as it was. */
export function refreshThreadCounts(engine: Engine, conversationId: string): Promise<void> {
  if (!hasCollections(engine)) return Promise.resolve();
  const place = path`/v2/conversations/${conversationId}/message-collections`;
  return countLoads(engine)
    .join(conversationId, async () => {
      const page = await engine.api.json(
        "GET",
        withQuery(place, { kind: "threads", limit: THREAD_COUNTS }),
        CollectionPage,
      );
      engine.state.update((state) => {
        const counts = new Map(state.serverThreadCounts[conversationId]);
        // A whole list leaves out the threads whose replies are gone.
        if (!page.more) for (const rootId of counts.keys()) counts.set(rootId, 0);
        for (const { rootId, replyCount } of page.threads) counts.set(rootId, replyCount);
        return { ...state, serverThreadCounts: { ...state.serverThreadCounts, [conversationId]: counts } };
      });
    })
    .catch(() => {});
}
