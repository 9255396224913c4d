/** Brings one message into sight, wherever it is. */
import { ApiError } from "../api/api";
import type { Engine } from "../engine/engine";
import { firstPage, moveWindow } from "../engine/messages/first-page";
import { loadAround, loadLatest, loadMissing, loadOlder } from "../engine/messages/windows";
import { conversationSummary, forgetCall, newsSince } from "../engine/reading/conversation-summaries";
import { readingPlace } from "../engine/reading/reading-place";
import { callsIn, noteShown, threadOf } from "../engine/reading/thread-calls";
import { sectionOf } from "../lists/conversation-lists";
import type { LocalMessage } from "../messages/local-message";
import { type GoTo, goThere } from "../ui/keys/message-boxes";
import { navigateTo, parseRoute, type Route } from "./routes";

const MOST_PAGES = 30;
const LONGEST_OPENING_MS = 5000;

/** The timeline scrolls to the message that this event names. */
const JUMP_EVENT = "vantro:jump-to-message";

/** The listener answers whether it shows the message. */
export function onJumpToMessage(listener: (messageId: string) => boolean): () => void {
  const heard = (event: Event) => {
    if (listener(String((event as CustomEvent<unknown>).detail))) event.preventDefault();
  };
  window.addEventListener(JUMP_EVENT, heard);
  return () => window.removeEventListener(JUMP_EVENT, heard);
}

/** Answers whether a timeline shows the message. */
function announceJump(messageId: string): boolean {
  return !window.dispatchEvent(new CustomEvent(JUMP_EVENT, { detail: messageId, cancelable: true }));
}

/** In the conversation that is open. False when a newer jump has overtaken it; fails when the message can't be had. */
export async function jumpToMessage(
  engine: Engine,
  conversationId: string,
  messageId: string,
  goTo: GoTo = navigateTo,
): Promise<boolean> {
  const known = await engine.store.message(messageId);
  if (known && threadOf(engine, known)) return showInThread(engine, known, goTo);
  if (!(await bringIntoWindow(engine, conversationId, messageId))) return false;
  const found = await engine.store.message(messageId);
  if (found && threadOf(engine, found)) {
    void loadLatest(engine, conversationId).catch(() => {});
    return showInThread(engine, found, goTo);
  }
  await announceOnceDrawn(engine, messageId);
  return true;
}

/** A thread has yet to load, and after the start so has the first timeline. */
async function announceOnceDrawn(engine: Engine, messageId: string): Promise<void> {
  await comesTrue(engine, Date.now() + LONGEST_OPENING_MS, () => announceJump(messageId));
}

/** False when that takes longer, or the account's time is over. */
async function comesTrue({ live }: Engine, latest: number, check: () => boolean): Promise<boolean> {
  while (!check()) {
    if (Date.now() > latest || live.aborted) return false;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return true;
}

async function bringIntoWindow(engine: Engine, conversationId: string, messageId: string): Promise<boolean> {
  const isShown = () =>
    engine.state.get().messages[conversationId]?.items.some(({ id }) => id === messageId) ?? false;
  if (isShown()) {
    // An earlier jump that is still loading would lead away from it.
    if (engine.state.get().messages[conversationId]?.historyReady) moveWindow(engine, conversationId);
    return true;
  }
  try {
    await loadAround(engine, conversationId, messageId);
  } catch (error) {
    // The jump has overtaken the opening of the conversation, which would go on showing nothing.
    const isOpening = !engine.state.get().messages[conversationId]?.historyReady;
    if (isOpening) await loadLatest(engine, conversationId).catch(() => void loadMissing(engine));
    // A service that can't look around a message still has the pages that lead there, and so have those that only this
    // device keeps.
    const isGone = error instanceof ApiError && error.code === "message_not_found";
    const isNowhere = isGone && (await engine.store.message(messageId)) === null;
    for (let page = 0; !isNowhere && page < MOST_PAGES && !isShown(); page++) {
      if (!engine.state.get().messages[conversationId]?.hasMore) break;
      await loadOlder(engine, conversationId);
    }
    if (!isShown()) {
      if (!isTransient(error)) await forgetCall(engine, conversationId, messageId);
      throw error;
    }
  }
  return isShown();
}

/**
 * Whoever opens a conversation begins at the first message that has called them. Where nothing else is new, and no thread
 * open, it may be one whose thread has: once, and when they choose the open conversation again.
 */
export async function showFirstCall(engine: Engine, conversationId: string, isAsked = false): Promise<void> {
  const calls = callsIn(engine, conversationId);
  const isInThread = parseRoute(window.location.pathname).threadRoot !== null;
  const isFree = !isInThread && !(await hasNews(engine, conversationId));
  const call =
    calls.findLast(({ messageId, rootId }) => messageId === rootId) ??
    calls.findLast(({ wasShown }) => isFree && (isAsked || !wasShown));
  if (!call) return;
  // Without the service it stays where it is, and calls on.
  const isShown = await jumpToMessage(engine, conversationId, call.rootId).catch(() => false);
  if (isShown) noteShown(engine, call.rootId);
}

/** So does whoever opens a thread, unless for another reply. */
export async function showFirstCallIn(
  engine: Engine,
  conversationId: string,
  threadRoot: string,
): Promise<void> {
  const call = callsIn(engine, conversationId).findLast(({ rootId }) => rootId === threadRoot);
  if (call && !readingPlace(engine).isLedToReply) await announceOnceDrawn(engine, call.messageId);
}

/** Threads aside. */
async function hasNews(engine: Engine, conversationId: string): Promise<boolean> {
  const { readUpTo } = await conversationSummary(engine, conversationId);
  const { messages } = await newsSince(engine, conversationId, readUpTo);
  return messages.some(({ threadRootId }) => threadRootId === null);
}

async function showInThread(engine: Engine, message: LocalMessage, goTo: GoTo): Promise<boolean> {
  const { conversationId } = message;
  const threadRoot = threadOf(engine, message) ?? undefined;
  const open = parseRoute(window.location.pathname);
  const section = open.conversationId === conversationId ? open.section : sectionIn(engine, conversationId);
  const place = readingPlace(engine);
  place.isLedToReply = true;
  try {
    if ((await goTo({ section, conversationId, panel: "thread", threadRoot })) === false) return false;
    await announceOnceDrawn(engine, message.id);
  } finally {
    place.isLedToReply = false;
  }
  return true;
}

const sectionIn = ({ state }: Engine, conversationId: string) =>
  sectionOf(state.get().conversations[conversationId]);

/** Wherever it lies. Perhaps that is a thread, and then so do the words that follow. */
export function goToMessage(
  engine: Engine,
  conversationId: string,
  messageId: string,
  inSection: Partial<Pick<Route, "section">> = {},
): Promise<void> {
  return goThere((goTo) =>
    openAtMessage(engine, (route) => goTo({ ...route, ...inSection }), conversationId, messageId),
  );
}

export async function openAtMessage(
  engine: Engine,
  goTo: GoTo,
  conversationId: string,
  messageId: string,
): Promise<void> {
  const known = await engine.store.message(messageId);
  // A thread opens together with its conversation: in between, what is typed for it would be read by all.
  const isInThread = known !== null && threadOf(engine, known) !== null;
  if (!isInThread && !(await openFirst(engine, goTo, conversationId))) return;
  try {
    await jumpToMessage(engine, conversationId, messageId, goTo);
  } catch (failure) {
    const gone = "That message is gone, so the conversation opened without it.";
    engine.notice("info", describeFailedJump(failure, gone));
  }
}

/** Whether the conversation is open, with its first page where that can be had. */
async function openFirst(engine: Engine, goTo: GoTo, conversationId: string): Promise<boolean> {
  if ((await goTo({ section: sectionIn(engine, conversationId), conversationId })) === false) return false;
  const latest = Date.now() + LONGEST_OPENING_MS;
  const isOpen = () => readingPlace(engine).conversationId === conversationId;
  // The screen opens the conversation once it is drawn.
  if (!(await comesTrue(engine, latest, isOpen))) return false;
  const page = await firstPage(engine, conversationId);
  // The window shows the page a little later, and a jump in between would overtake that.
  if (page) await comesTrue(engine, latest, () => !isOpen() || readingPlace(engine).isReady);
  return isOpen();
}

/** Without the service nobody knows whether the message is still there. */
export function describeFailedJump(failure: unknown, gone: string): string {
  return isTransient(failure) ? failure.message : gone;
}

function isTransient(failure: unknown): failure is ApiError {
  return failure instanceof ApiError && failure.isTransient;
}
