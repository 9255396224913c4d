/** What the service knows of every conversation beside its record: the last message, and what is unread. */
import * as v from "valibot";
import { ServerMessage } from "../records/messages";
import { integer, orNull, record } from "../records/reading";
import { currentPreview, publishSummaries, storeSummaryChange } from "./conversation-summaries";
import { type Engine, type EngineArea, engineMemory } from "./engine";
import { viewedConversation } from "./reading-place";
import { ingest } from "./receive";
import { SharedLoad } from "./shared-load";

const SummaryAnswer = record({
  conversations: v.array(
    record({
      conversationId: v.string(),
      last: orNull(ServerMessage),
      readUpTo: v.number(),
      unread: integer,
      mentions: integer,
    }),
  ),
});

const memory = engineMemory((engine) => ({
  load: new SharedLoad(() => fetchSummaries(engine)),
  isLoaded: false,
}));

/** Never fails: the counts stay as they were. */
export function syncSummaries(engine: Engine): Promise<void> {
  return memory(engine).load.join();
}

/** Ends when the counts have been asked for at least once. */
export async function summariesLoaded(engine: Engine): Promise<void> {
  if (!memory(engine).isLoaded) await syncSummaries(engine);
}

async function fetchSummaries(engine: Engine): Promise<void> {
  const answer = await engine.api
    .json("GET", "/v2/messages/summary", SummaryAnswer, { isLarge: true })
    .catch(() => null);
  const entries = answer?.conversations ?? [];
  for (const { conversationId, last, readUpTo, unread, mentions } of entries) {
    if (last) await ingest(engine, last, { history: true });
    const isViewed = viewedConversation(engine) === conversationId;
    await storeSummaryChange(engine, conversationId, async (summary) => ({
      ...(await currentPreview(engine, summary)),
      readUpTo: Math.max(summary.readUpTo, readUpTo),
      unread: isViewed ? 0 : unread,
      mentions: isViewed ? 0 : mentions,
    }));
  }
  await publishSummaries(
    engine,
    entries.map(({ conversationId }) => conversationId),
  );
  memory(engine).isLoaded = true;
}

export const SUMMARIES: EngineArea = { refreshed: (engine) => void syncSummaries(engine) };
