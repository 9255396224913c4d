/** What this device remembers of each conversation beside the service's own record, and the changes to it. */
import type { DraftDetails } from "../../messages/draft-details";
import type { LocalMessage } from "../../messages/local-message";
import { messagePreviewText } from "../../messages/message-preview";
import { senderNameOf } from "../../messages/sender-name";
import type { AppState } from "../../state/app-state";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, engineMemory } from "../engine";
import { keepWaiting } from "../messages/keep-waiting";
import type { ThreadCall } from "../messages/thread-memory";
import { SerialChains } from "../serial-chains";
import { whoIsCalled } from "./mentioned";
import { callsIn, dropCall, endCalls, isSeenInThread, noteCall, seenCalls } from "./thread-calls";

export interface ConversationSummary {
  /** The conversation's. */
  id: string;
  unread: number;
  mentions: number;
  /** Nothing is new, but the user wants to come back to it: that alone is what counts as unread. */
  isMarkedUnread?: boolean;
  lastMessageId: string | null;
  lastPreview: string | null;
  /** "You" for the user's own messages. */
  lastSenderName: string | null;
  lastActivityAt: number;
  /** The server time up to which the user has read. */
  readUpTo: number;
  draft: string;
  draftDetails?: DraftDetails;
  archivedAt?: number | null;
}

export const NOTHING_UNREAD = { unread: 0, mentions: 0, isMarkedUnread: false };
export const NOTHING_SAID = { lastMessageId: null, lastPreview: null, lastSenderName: null };
export const MARKED_UNREAD = { unread: 1, isMarkedUnread: true };

/** Of a conversation that was read to its end. */
export function readCounts(engine: Engine, conversationId: string): typeof NOTHING_UNREAD {
  return { ...NOTHING_UNREAD, mentions: callsIn(engine, conversationId).length };
}

const chains = engineMemory(() => new SerialChains());

export async function conversationSummary({ store }: Engine, id: string): Promise<ConversationSummary> {
  return (await store.conversation(id)) ?? emptySummary(id);
}

function emptySummary(id: string): ConversationSummary {
  return {
    id,
    unread: 0,
    mentions: 0,
    lastMessageId: null,
    lastPreview: null,
    lastSenderName: null,
    lastActivityAt: 0,
    readUpTo: 0,
    draft: "",
  };
}

type SummaryChange = (
  summary: ConversationSummary,
) => Partial<ConversationSummary> | null | Promise<Partial<ConversationSummary> | null>;

/** Changes to one conversation happen one after another. A change that answers null leaves the summary alone. */
export async function updateSummary(engine: Engine, id: string, change: SummaryChange): Promise<void> {
  if (await storeSummaryChange(engine, id, change)) await publishSummaries(engine, [id]);
}

/** For changes to many conversations, which are published together afterwards. */
export function storeSummaryChange(engine: Engine, id: string, change: SummaryChange): Promise<boolean> {
  return chains(engine).run(id, async () => {
    const summary = await conversationSummary(engine, id);
    const changed = await change(summary);
    if (!changed) return false;
    await engine.store.putConversation(keepUnchanged(summary, { ...summary, ...changed }));
    return true;
  });
}

/** Brings the state up to what the device remembers by now. */
export async function publishSummaries({ store, state }: Engine, ids: readonly string[]): Promise<void> {
  const summaries = await Promise.all(ids.map((id) => store.conversation(id)));
  const changed = summaries.filter(
    (summary) => summary !== null && state.get().local[summary.id] !== summary,
  ) as ConversationSummary[];
  if (changed.length === 0) return;
  state.update((current) => ({ ...current, local: withSummaries(current.local, changed) }));
}

/**
 * Each message makes a new copy, and of thousands of conversations this is made in less than half the time that a spread
 * takes.
 */
function withSummaries(
  known: AppState["local"],
  changed: readonly ConversationSummary[],
): Record<string, ConversationSummary> {
  const copy: Record<string, ConversationSummary> = Object.create(null);
  for (const id of Object.keys(known)) copy[id] = known[id] as ConversationSummary;
  for (const summary of changed) copy[summary.id] = summary;
  return copy;
}

/** By conversation, the server time up to which the service's own count has everything. */
const counted = engineMemory(() => new Map<string, number>());

export function noteCounted(engine: Engine, conversationId: string, upTo: number): void {
  counted(engine).set(conversationId, upTo);
}

/** Takes a new message into account. Replies in threads count, but don't show as the last message. */
export function bumpSummary(
  engine: Engine,
  message: LocalMessage,
  { unread = false, mention = false } = {},
): Promise<void> {
  const { conversationId, serverTs, threadRootId, sortTs } = message;
  return updateSummary(engine, conversationId, (summary) => {
    const isNewest = threadRootId === null && sortTs >= summary.lastActivityAt;
    const countedUpTo = Math.max(summary.readUpTo, counted(engine).get(conversationId) ?? 0);
    const isCounted = serverTs !== null && serverTs <= countedUpTo;
    const before = unread && summary.isMarkedUnread ? NOTHING_UNREAD : summary;
    const counts = {
      unread: before.unread + Number(unread),
      mentions: before.mentions + Number(mention),
      isMarkedUnread: before.isMarkedUnread,
    };
    return { ...(isNewest && lastMessageFields(engine, message)), ...(!isCounted && counts) };
  });
}

export function refreshPreview(engine: Engine, conversationId: string): Promise<void> {
  return updateSummary(engine, conversationId, (summary) => currentPreview(engine, summary));
}

/** Lists name whoever wrote last, and somebody who went by this name has another one now. */
export async function renameSender(engine: Engine, before: string): Promise<void> {
  const named = Object.values(engine.state.get().local).filter(
    ({ lastSenderName }) => lastSenderName === before,
  );
  await Promise.all(named.map(({ id }) => refreshPreview(engine, id)));
}

export async function currentPreview(
  engine: Engine,
  { id, lastMessageId, lastActivityAt }: ConversationSummary,
): Promise<Partial<ConversationSummary>> {
  const last = await engine.store.newestMessage(id, ({ threadRootId }) => threadRootId === null);
  if (!last) return {};
  const fields = lastMessageFields(engine, last);
  // Until the service had it, an own message stood at the time of this machine's clock.
  const isOwnTime = last.id === lastMessageId || lastActivityAt > Date.now();
  return isOwnTime ? fields : { ...fields, lastActivityAt: Math.max(lastActivityAt, last.sortTs) };
}

function lastMessageFields({ state }: Engine, message: LocalMessage) {
  return {
    lastMessageId: message.id,
    lastPreview: messagePreviewText(message),
    lastSenderName: message.outgoing ? "You" : (senderNameOf(message, state.get().users) ?? null),
    lastActivityAt: message.sortTs,
  };
}

/** What has come in since a server time, as far as this device knows. What was seen in a thread is no news. */
export async function newsSince(engine: Engine, conversationId: string, time: number) {
  const news = await receivedSince(engine, conversationId, time);
  const messages = news.filter((message) => !isSeenInThread(engine, message));
  return { messages, ...countOf(engine, messages) };
}

/** Of what the service counts as new up to a time, what was seen in its thread: only this device knows that. */
export async function seenInThreads(engine: Engine, conversationId: string, since: number, upTo: number) {
  const news = await receivedSince(engine, conversationId, since);
  const isCounted = ({ serverTs, sortTs }: LocalMessage) => (serverTs ?? sortTs) <= upTo;
  const seen = news.filter((message) => isCounted(message) && isSeenInThread(engine, message));
  const { unread, mentions } = countOf(engine, seen);
  // Since the last start, the device may not have had their messages.
  const known = new Set(seen.map(({ id }) => id));
  const others = seenCalls(engine).filter(
    (call) =>
      call.conversationId === conversationId &&
      call.at > since &&
      call.at <= upTo &&
      !known.has(call.messageId),
  );
  return { unread: unread + others.length, mentions: mentions + others.length };
}

function receivedSince({ store }: Engine, conversationId: string, time: number): Promise<LocalMessage[]> {
  return store.findMessages(
    ({ outgoing, kind, deleted, serverTs, sortTs }) =>
      !outgoing && kind !== "call" && !deleted && (serverTs ?? sortTs) > time,
    Number.POSITIVE_INFINITY,
    conversationId,
  );
}

function countOf(engine: Engine, messages: readonly LocalMessage[]) {
  const calls = messages.filter((message) => whoIsCalled(engine, message) !== null);
  return { unread: messages.length, mentions: calls.length };
}

/** Nobody needs to open the conversation for a message that was deleted. One that was edited calls whom it names by now. */
export async function countAnew(engine: Engine, before: LocalMessage, after: LocalMessage): Promise<void> {
  const { conversationId, outgoing, kind, serverTs, sortTs } = after;
  const isCall = (message: LocalMessage) => !message.deleted && whoIsCalled(engine, message) !== null;
  const moreUnread = Number(before.deleted) - Number(after.deleted);
  const moreMentions = Number(isCall(after)) - Number(isCall(before));
  if (moreUnread === 0 && moreMentions === 0) return;
  const isSeen = isSeenInThread(engine, after);
  const wasCalled = moreMentions < 0 && dropCall(engine, after.id);
  await updateSummary(engine, conversationId, ({ readUpTo, unread, mentions, isMarkedUnread }) => {
    const isNew = !outgoing && kind !== "call" && (serverTs ?? sortTs) > readUpTo;
    const isHeard = wasCalled || (isNew && !isSeen);
    if (isHeard && moreMentions > 0) noteCall(engine, after);
    if (isMarkedUnread) return null;
    return {
      unread: Math.max(0, unread + (isNew ? moreUnread : 0)),
      mentions: Math.max(0, mentions + (isHeard ? moreMentions : 0)),
    };
  });
}

/** The call was deleted, and since its last start the device hasn't had the message. */
export async function forgetCall(engine: Engine, conversationId: string, messageId: string): Promise<void> {
  if (!dropCall(engine, messageId)) return;
  await updateSummary(engine, conversationId, ({ mentions }) => ({ mentions: Math.max(0, mentions - 1) }));
}

/** The user has seen some messages of a conversation. Answers whether they had called them. */
export async function hearCalls(engine: Engine, isSeen: (call: ThreadCall) => boolean): Promise<boolean> {
  const calls = endCalls(engine, isSeen);
  const [call] = calls;
  if (!call) return false;
  await updateSummary(engine, call.conversationId, ({ unread, mentions, readUpTo, isMarkedUnread }) => {
    const unseen = isMarkedUnread ? [] : calls.filter(({ at }) => at > readUpTo);
    return {
      unread: Math.max(0, unread - unseen.length),
      // Those that came into view at once were never counted.
      mentions: Math.max(callsIn(engine, call.conversationId).length, mentions - calls.length),
    };
  });
  return true;
}

/** The user has read up to a server time, on another device or before this start. What came later stays unread. */
export function applyReadMark(engine: Engine, conversationId: string, upTo: number): Promise<void> {
  return updateSummary(engine, conversationId, async (summary) => {
    const readUpTo = Math.max(summary.readUpTo, upTo);
    const { messages, unread } = await newsSince(engine, conversationId, upTo);
    const read = readCounts(engine, conversationId);
    if (messages.every(({ threadRootId }) => threadRootId !== null)) return { readUpTo, ...read };
    return { readUpTo, unread: Math.min(summary.unread, unread), mentions: read.mentions };
  });
}

export async function setUnreadLocally(
  engine: Engine,
  conversationId: string,
  unread: boolean,
): Promise<void> {
  await updateSummary(engine, conversationId, (summary) => {
    if (!unread) return NOTHING_UNREAD;
    return summary.unread === 0 ? MARKED_UNREAD : null;
  });
  await keepWaiting(engine);
}

export async function setArchivedLocally(
  engine: Engine,
  conversationId: string,
  archived: boolean,
): Promise<void> {
  await updateSummary(engine, conversationId, () => ({ archivedAt: archived ? Date.now() : null }));
  await keepWaiting(engine);
}
