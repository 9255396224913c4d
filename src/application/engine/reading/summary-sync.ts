/** What the service knows of every conversation beside its record: the last message, and what is unread. */
import * as v from "valibot";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { ServerMessage } from "../../../../contract/messages/message-records";
import { integer, orNull, record } from "../../../../contract/reading/record";
import { MINUTE_MS } from "../../../../contract/time/durations";
import { ensureUsers } from "../connection/people";
import type { ServerFrame } from "../connection/server-frames";
import { SharedLoad, TOLD_TOGETHER_MS } from "../connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { ingest } from "../messages/receive";
import {
  type ConversationSummary,
  currentPreview,
  NOTHING_SAID,
  NOTHING_UNREAD,
  newsSince,
  noteCounted,
  publishSummaries,
  readCounts,
  seenInThreads,
  storeSummaryChange,
} from "./conversation-summaries";
import { viewedConversation } from "./reading-place";

const SummaryEntry = record({
  conversationId: v.string(),
  last: orNull(ServerMessage),
  /** Where the last one is a reply: what was said last outside of threads. */
  lastMain: orNull(ServerMessage),
  readUpTo: v.number(),
  unread: integer,
  mentions: integer,
});
type SummaryEntry = v.InferOutput<typeof SummaryEntry>;

const SummaryAnswer = record({ conversations: v.array(SummaryEntry) });

/** Each is a request, and few look further down their list. */
const MOST_NAMED = 30;

const memory = engineMemory((engine) => ({
  load: new SharedLoad(() => fetchSummaries(engine)),
  recounting: new SharedLoad(() => recount(engine), TOLD_TOGETHER_MS),
  isLoaded: false,
  /** The service is still telling what happened during an absence. */
  isCatchingUp: false,
  /** The counts were asked for meanwhile, and what is told after them changes them again. */
  isEarly: false,
}));

/** Never fails: the counts stay as they were. */
export function syncSummaries(engine: Engine): Promise<void> {
  return memory(engine).load.join();
}

/** After something has changed that the service counts by. */
export function recount(engine: Engine): Promise<void> {
  return memory(engine).load.again();
}

/** Ends when the counts have been asked for at least once. */
export async function summariesLoaded(engine: Engine): Promise<void> {
  if (!memory(engine).isLoaded) await syncSummaries(engine);
}

async function fetchSummaries(engine: Engine): Promise<void> {
  memory(engine).isEarly ||= memory(engine).isCatchingUp;
  const answer = await engine.api
    .json("GET", "/v2/messages/summary", SummaryAnswer, { isLarge: true })
    .catch(() => null);
  const entries = answer?.conversations ?? [];
  await ensureUsers(engine, groupSenders(engine, entries));
  for (const entry of entries) {
    const { conversationId: id, last, lastMain } = entry;
    for (const message of [lastMain, last]) if (message) await ingest(engine, message, { history: true });
    await storeSummaryChange(engine, id, async (summary) => ({
      // The service has just told what was said last, if anything was.
      ...NOTHING_SAID,
      ...(await currentPreview(engine, summary)),
      ...(await countsOf(engine, entry, summary)),
      readUpTo: Math.max(summary.readUpTo, entry.readUpTo),
    }));
  }
  await publishSummaries(
    engine,
    entries.map(({ conversationId }) => conversationId),
  );
  memory(engine).isLoaded = true;
}

/** Lists name whoever wrote last in a group, and a large group doesn't bring its people along. */
function groupSenders({ state }: Engine, entries: readonly SummaryEntry[]): string[] {
  const { conversations, users } = state.get();
  // Whoever is among the members of a conversation has just been told of.
  const isTold = (userId: string) => typeof users[userId]?.online === "boolean";
  return entries
    .flatMap(({ conversationId, last, lastMain }) => {
      const shown = lastMain ?? last;
      return shown && conversations[conversationId]?.type === "GROUP" && !isTold(shown.senderUserId)
        ? [shown]
        : [];
    })
    .sort((one, other) => other.serverTs - one.serverTs)
    .slice(0, MOST_NAMED)
    .map(({ senderUserId }) => senderUserId);
}

/** The answer may be older than what this device has received and read meanwhile. */
async function countsOf(
  engine: Engine,
  { conversationId, last, readUpTo: heard, ...told }: SummaryEntry,
  { readUpTo, isMarkedUnread = false }: ConversationSummary,
): Promise<Partial<ConversationSummary>> {
  const read = readCounts(engine, conversationId);
  if (viewedConversation(engine) === conversationId) return read;
  const upTo = last?.serverTs ?? 0;
  // Of what came after a mark that the service hasn't heard of yet, this device knows more.
  const isHeard = heard >= readUpTo;
  const { unread, mentions } = isHeard ? told : NOTHING_UNREAD;
  const seen = isHeard ? await seenInThreads(engine, conversationId, heard, upTo) : NOTHING_UNREAD;
  const later = await newsSince(engine, conversationId, isHeard ? Math.max(upTo, heard) : readUpTo);
  noteCounted(engine, conversationId, Math.max(upTo, later.messages[0]?.serverTs ?? 0));
  const count = Math.max(0, unread - seen.unread) + later.unread;
  if (count === 0 && isMarkedUnread) return {};
  return {
    unread: count,
    mentions: Math.max(mentions - seen.mentions + later.mentions, read.mentions),
    isMarkedUnread: false,
  };
}

/** The answer is long, and a channel that was made just now has no past to tell of. To a group, people are added late. */
function syncEntered(engine: Engine, entered: readonly Conversation[]): void {
  const justNow = Date.now() - MINUTE_MS;
  if (entered.some(({ type, createdAt }) => type === "GROUP" || createdAt < justNow))
    void syncSummaries(engine);
}

const Change = record({
  conversationId: v.string(),
  payload: record({
    event: record({
      payload: record({
        type: v.picklist(["delete", "edit"]),
        target: v.string(),
        mentions: v.optional(v.array(v.string())),
      }),
    }),
  }),
});

/** Whether a message counted that this device has never had, only the service can tell. */
async function heedChanges(engine: Engine, { items, backlog }: ServerFrame<"queue">): Promise<void> {
  const changes = backlog ? [] : items.map((item) => v.safeParse(Change, item));
  for (const { success, output } of changes) {
    if (!success) continue;
    const local = engine.state.get().local[output.conversationId];
    if (!local?.unread) continue;
    const { type, target, mentions } = output.payload.event.payload;
    const mayCall = mentions && (local.mentions > 0 || mentions.includes(engine.device.userId));
    if ((type === "edit" && !mayCall) || (await engine.store.message(target))) continue;
    void memory(engine).recounting.told();
    return;
  }
}

function caughtUp(engine: Engine): void {
  const { load, isEarly } = memory(engine);
  Object.assign(memory(engine), { isCatchingUp: false, isEarly: false });
  if (isEarly) void load.again();
}

export const SUMMARIES: EngineArea = {
  refreshed: (engine) => void syncSummaries(engine),
  entered: syncEntered,
  frames: {
    hello: (engine) => {
      memory(engine).isCatchingUp = true;
    },
    queue: heedChanges,
    "queue.drained": caughtUp,
  },
};
