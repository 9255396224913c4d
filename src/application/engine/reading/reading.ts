/** Marks as read what the user has really seen, and tells it to whom they want it told. */
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { GROUP_LIMITS } from "../../../../contract/conversations/group-limits";
import type { LocalMessage } from "../../messages/local-message";
import { getPreferences } from "../../preferences/prefs";
import { hasServerFeature } from "../../state/server-features";
import { type Engine, engineMemory } from "../engine";
import { enqueueControl } from "../messages/controls";
import { keepWaiting } from "../messages/keep-waiting";
import { threadMemory } from "../messages/thread-memory";
import {
  conversationSummary,
  hearCalls,
  newsSince,
  readCounts,
  updateSummary,
} from "./conversation-summaries";
import {
  type ReadingPlace,
  readingPlace,
  viewedConversation,
  viewedOffline,
  viewedThread,
} from "./reading-place";
import { callsIn, keepThreads, openCalls } from "./thread-calls";

const READ_AFTER = 400;

const memory = engineMemory(() => ({
  timers: new Map<string, ReturnType<typeof setTimeout>>(),
  /** By conversation, what to do about messages that came a moment before the user left. */
  missed: new Map<string, (() => void)[]>(),
  /** By conversation, the last mark that was sent. */
  sent: new Map<string, number>(),
}));

/** The timeline says whether its end is in sight, and which messages are. */
export function setReadingLatest(
  engine: Engine,
  conversationId: string,
  atLatest: boolean,
  isInSight: ReadingPlace["isInSight"] = () => false,
): void {
  const place = readingPlace(engine);
  if (place.conversationId !== conversationId) return;
  place.isFurtherUp = !atLatest;
  place.isInSight = isInSight;
  const { historyReady = true, detached = false } = engine.state.get().messages[conversationId] ?? {};
  if (!place.isReady) return;
  place.atLatest = historyReady && atLatest && !detached;
  readOn(engine);
}

/** Whoever stays where they are has soon read what is there. */
export function readOn(engine: Engine): void {
  const { conversationId } = readingPlace(engine);
  if (conversationId) markReadSoon(engine, conversationId);
}

/** So does a thread. */
export function setReadingThread(engine: Engine, atLatest: boolean): void {
  readingPlace(engine).isFurtherUpInThread = !atLatest;
  readOn(engine);
}

export function setFocused(engine: Engine, isFocused: boolean): void {
  readingPlace(engine).isFocused = isFocused;
  readOn(engine);
}

/** `ifMissed` is called when the user doesn't stay long enough. */
export function markReadSoon(engine: Engine, conversationId: string, ifMissed?: () => void): void {
  const { timers, missed } = memory(engine);
  if (ifMissed) missed.set(conversationId, [...(missed.get(conversationId) ?? []), ifMissed]);
  clearTimeout(timers.get(conversationId));
  const timer = setTimeout(() => {
    const tellMissed = missed.get(conversationId) ?? [];
    missed.delete(conversationId);
    timers.delete(conversationId);
    if (engine.live.aborted) return;
    void seeCalls(engine, conversationId);
    if (viewedConversation(engine) === conversationId) void markSeen(engine, conversationId);
    else if (viewedOffline(engine) === conversationId) void markShown(engine, conversationId);
    else for (const tell of tellMissed) tell();
  }, READ_AFTER);
  timers.set(conversationId, timer);
}

/** In the timeline and in the thread beside it, which is seen once its end is in sight and nothing in it calls any more. */
async function seeCalls(engine: Engine, conversationId: string): Promise<void> {
  const place = readingPlace(engine);
  if (!place.isFocused || place.conversationId !== conversationId) return;
  const seen = callsIn(engine, conversationId).filter(({ messageId }) => place.isInSight(messageId));
  for (const { messageId, rootId, at } of seen.reverse()) {
    // A mark ends whatever called before it.
    const isFirst = !openCalls(engine).some((call) => call.rootId === rootId && call.at < at);
    if (isFirst) await markThread(engine, conversationId, rootId, at);
    else await hearCalls(engine, (call) => call.messageId === messageId);
  }
  const threadRoot = viewedThread(engine);
  const isCalled = openCalls(engine).some(({ rootId }) => rootId === threadRoot);
  if (threadRoot && !isCalled) await markThreadSeen(engine, threadRoot);
}

/** The thread itself says what of it was seen, as long as it stays open. */
export function seeThreadSoon(engine: Engine, rootId: string, ifMissed: () => void): void {
  setTimeout(() => {
    if (!engine.live.aborted && viewedThread(engine) !== rootId) ifMissed();
  }, READ_AFTER);
}

/** By the person's own word: with everything that was said in threads. */
export async function markRead(engine: Engine, conversationId: string): Promise<void> {
  const calls = callsIn(engine, conversationId);
  for (const { rootId, at } of calls) await markThread(engine, conversationId, rootId, at);
  await markSeen(engine, conversationId);
}

/** Answers whether there was anything new to see. */
export async function markThreadSeen(engine: Engine, rootId: string): Promise<boolean> {
  const replies = (await engine.store.threadReplies()).filter(
    ({ threadRootId, outgoing }) => threadRootId === rootId && !outgoing,
  );
  const calls = openCalls(engine).filter((call) => call.rootId === rootId);
  const seen = [...calls, ...replies.map(({ conversationId, sortTs: at }) => ({ conversationId, at }))];
  const [first, ...others] = seen;
  if (!first) return false;
  const upTo = others.reduce((latest, { at }) => Math.max(latest, at), first.at);
  return markThread(engine, first.conversationId, rootId, upTo);
}

/** The user's other devices hear of it. */
async function markThread(
  engine: Engine,
  conversationId: string,
  rootId: string,
  upTo: number,
): Promise<boolean> {
  if (!(await applyThreadMark(engine, rootId, upTo))) return false;
  if (hasServerFeature(engine.state.get(), "thread-marks")) {
    await enqueueControl(engine, conversationId, { type: "read", threadRoot: rootId, upTo }, "self");
  }
  return true;
}

/** The user has seen a thread up to a time, here or on another device. Answers whether that is news. */
export async function applyThreadMark(engine: Engine, rootId: string, upTo: number): Promise<boolean> {
  const wasCalled = await hearCalls(engine, (call) => call.rootId === rootId && call.at <= upTo);
  const { seen } = threadMemory(engine);
  const isNew = upTo > (seen.get(rootId) ?? 0);
  if (isNew) {
    seen.delete(rootId);
    seen.set(rootId, upTo);
  }
  if (isNew || wasCalled) keepThreads(engine);
  return isNew || wasCalled;
}

async function markSeen(engine: Engine, conversationId: string): Promise<void> {
  const { unread, mentions, readUpTo, isMarkedUnread } = await conversationSummary(engine, conversationId);
  // A call that came into view at once was never counted, and may have rolled by.
  const hasNews = unread > 0 || mentions > 0 || callsIn(engine, conversationId).length > 0;
  if (hasNews) await updateSummary(engine, conversationId, () => readCounts(engine, conversationId));
  if (isMarkedUnread) await keepWaiting(engine);
  const newest =
    (await engine.store.newestMessage(
      conversationId,
      ({ outgoing, kind }) => !outgoing && kind === "text",
    )) ??
    // Of a conversation that wasn't opened, the device may have only the user's own last message.
    (hasNews ? await engine.store.newestMessage(conversationId, ({ serverTs }) => serverTs !== null) : null);
  if (!newest) return;
  const mark = cameAt(newest);
  if (readUpTo < mark) await tellRead(engine, conversationId, mark);
}

/** Without the service, the device may know of messages that it hasn't had: then nothing of them counts as read. */
async function markShown(engine: Engine, conversationId: string): Promise<void> {
  const { local, messages } = engine.state.get();
  const summary = local[conversationId];
  const shown = (messages[conversationId]?.items ?? []).filter(isFromOthers);
  const last = shown.at(-1);
  if (!summary || !last) return;
  const { unread, readUpTo } = summary;
  const news = (await newsSince(engine, conversationId, readUpTo)).messages;
  const known = Math.max(news.length, shown.filter((message) => cameAt(message) > readUpTo).length);
  const mark = cameAt(last);
  const isAllShown = news.every((message) => message.threadRootId !== null || cameAt(message) <= mark);
  if (known < unread || !isAllShown) return;
  // After a start, only the state knows it.
  const isKept = (await engine.store.conversation(conversationId)) !== null;
  await updateSummary(engine, conversationId, () => ({
    ...(!isKept && summary),
    ...readCounts(engine, conversationId),
  }));
  if (readUpTo < mark) await tellRead(engine, conversationId, mark);
}

const cameAt = ({ serverTs, sortTs }: LocalMessage) => serverTs ?? sortTs;

const isFromOthers = ({ outgoing, kind, deleted }: LocalMessage) => !outgoing && kind !== "call" && !deleted;

async function tellRead(engine: Engine, conversationId: string, mark: number): Promise<void> {
  const audience = audienceOf(engine, conversationId);
  const { sent } = memory(engine);
  if (!audience || (sent.get(conversationId) ?? 0) >= mark) return;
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
  return hasServerFeature({ server }, "self-controls") ? "self" : null;
}

function shouldSendReadReceipts(
  { type, memberCount, canPost }: Pick<Conversation, "type" | "memberCount" | "canPost">,
  isWanted: boolean,
): boolean {
  return isWanted && type !== "CHANNEL" && memberCount <= GROUP_LIMITS.withReceipts && canPost;
}
