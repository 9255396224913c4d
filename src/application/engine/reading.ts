/** Marks as read what the user has really seen, and tells it to whom they want it told. */
import { getPreferences } from "../prefs";
import type { Conversation } from "../records/conversations";
import { enqueueControl } from "./controls";
import { conversationSummary, updateSummary } from "./conversation-summaries";
import { type Engine, engineMemory } from "./engine";
import { readingPlace, viewedConversation } from "./reading-place";

const READ_AFTER = 400;
const MOST_MEMBERS_WITH_RECEIPTS = 20;

const memory = engineMemory(() => ({
  timers: new Map<string, ReturnType<typeof setTimeout>>(),
  /** By conversation, the last mark that was sent. */
  sent: new Map<string, number>(),
}));

/** The timeline says whether its end is in sight. */
export function setReadingLatest(engine: Engine, conversationId: string, atLatest: boolean): void {
  const place = readingPlace(engine);
  if (place.conversationId !== conversationId || !place.isReady) return;
  place.atLatest = atLatest && !engine.state.get().messages[conversationId]?.detached;
  if (viewedConversation(engine) === conversationId) markReadSoon(engine, conversationId);
}

export function setFocused(engine: Engine, isFocused: boolean): void {
  readingPlace(engine).isFocused = isFocused;
  const conversationId = viewedConversation(engine);
  if (conversationId) markReadSoon(engine, conversationId);
}

export function markReadSoon(engine: Engine, conversationId: string): void {
  const { timers } = memory(engine);
  clearTimeout(timers.get(conversationId));
  const timer = setTimeout(() => {
    timers.delete(conversationId);
    if (!engine.live.aborted && viewedConversation(engine) === conversationId) {
      void markRead(engine, conversationId);
    }
  }, READ_AFTER);
  timers.set(conversationId, timer);
}

export async function markRead(engine: Engine, conversationId: string): Promise<void> {
  await updateSummary(engine, conversationId, ({ unread, mentions }) =>
    unread > 0 || mentions > 0 ? { unread: 0, mentions: 0 } : null,
  );
  const audience = audienceOf(engine, conversationId);
  if (!audience) return;
  const newest = await engine.store.newestMessage(
    conversationId,
    ({ outgoing, kind }) => !outgoing && kind === "text",
  );
  if (!newest) return;
  const mark = newest.serverTs ?? newest.sortTs;
  const { sent } = memory(engine);
  const { readUpTo } = await conversationSummary(engine, conversationId);
  if (Math.max(sent.get(conversationId) ?? 0, readUpTo) >= mark) return;
  sent.set(conversationId, mark);
  await updateSummary(engine, conversationId, (summary) => ({
    readUpTo: Math.max(summary.readUpTo, mark),
  }));
  const payload = { type: "read", upTo: mark };
  await enqueueControl(engine, conversationId, payload, audience === "self" ? audience : undefined);
}

/**
 * Who hears how far the user has read. Without receipts it is still their own devices, or the unread count would come
 * back with the next start.
 */
function audienceOf({ state }: Engine, conversationId: string): "everybody" | "self" | null {
  const { server, conversations } = state.get();
  const conversation = conversations[conversationId];
  if (!conversation) return null;
  if (shouldSendReadReceipts(conversation, getPreferences().readReceipts)) return "everybody";
  return server?.features.includes("self-controls") ? "self" : null;
}

export function shouldSendReadReceipts(
  { type, memberCount, canPost }: Pick<Conversation, "type" | "memberCount" | "canPost">,
  isWanted: boolean,
): boolean {
  return isWanted && type !== "CHANNEL" && memberCount <= MOST_MEMBERS_WITH_RECEIPTS && canPost;
}
