/**
 * What the open conversation shows of its messages: the newest ones, or a stretch around one of them, growing towards
 * the past as the user scrolls. Whatever a newer opening or jump has overtaken changes nothing.
 */
import { compareMessages, type LocalMessage } from "../messages/local-message";
import { errorMessageOr } from "../readable-error";
import type { MessagePage } from "../records/messages";
import type { MessageWindow } from "../state/app-state";
import { setMessageWindow } from "../state/state-changes";
import { syncCalls } from "./call-log";
import { conversationSummary } from "./conversation-summaries";
import { type Engine, type EngineArea, engineMemory } from "./engine";
import { firstPage, isPreview, loadPage, moveWindow, serverPlace, windowVersion } from "./first-page";
import { HISTORY_PAGE_SIZE, notAvailable, storedCopies } from "./history";
import { readingPlace } from "./reading-place";
import { SharedLoads } from "./shared-load";
import { summariesLoaded } from "./summary-sync";

/**
 * Every call of openConversation raises openings, a closing with null included, so a slower
 * opening can tell that it no longer counts. The loads of older messages are shared by window.
 */
const memory = engineMemory(() => ({ openings: 0, olderLoads: new SharedLoads<void>() }));

/** Null when no conversation is on screen any more. */
export async function openConversation(engine: Engine, id: string | null): Promise<void> {
  const own = memory(engine);
  own.openings += 1;
  const opening = own.openings;
  // Reset before anything is awaited, so nothing takes the new conversation for one that is ready
  // to be read.
  Object.assign(readingPlace(engine), { conversationId: id, atLatest: false, isReady: false });
  if (id === null) return;

  const version = moveWindow(engine, id);
  // Two checks, because each misses something: the count notices that another conversation was
  // opened or all were closed, the version notices a jump within this one.
  const isOvertaken = () => own.openings !== opening || windowVersion(engine, id) !== version;
  engine.snapshots.opened(id);
  // The old items stay in sight while the page loads, but hasMore is off until then, so loadOlder
  // does nothing in the meantime.
  changeWindow(engine, id, (window) => ({
    ...window,
    hasMore: false,
    opening,
    historyReady: false,
    detached: false,
    preview: window.preview === true && window.items.length > 0,
  }));
  // Asked for before the wait for the summaries, so that the two run side by side.
  const page = firstPage(engine, id);
  await summariesLoaded(engine);
  const { unread, readUpTo } = await conversationSummary(engine, id);
  const first = await page;
  // Without a page, a preview stays as it is. Its historyReady is still false, so the next hello
  // tries again.
  if (isOvertaken() || (!first && isPreview(engine, id))) return;

  const { items, hasMore } = await newestMessages(engine, id, first);
  // Asked again, since the user may have moved on while the messages were read from the store.
  if (isOvertaken()) return;
  readingPlace(engine).isReady = true;
  // Takes nothing over from the former window. The mark for unread messages is set here once, from
  // the summary as it was read before the page.
  changeWindow(engine, id, () => ({
    items,
    hasMore,
    opening,
    unreadAfter: unread > 0 ? readUpTo : null,
    detached: false,
    // Without the service's page, the next contact with it opens the conversation again.
    historyReady: first !== null,
    preview: false,
  }));
  void syncCalls(engine, id);
}

function changeWindow(engine: Engine, id: string, change: (window: MessageWindow) => MessageWindow): void {
  engine.state.update((state) => ({
    ...state,
    messages: { ...state.messages, [id]: change(state.messages[id] ?? { items: [], hasMore: false }) },
  }));
}

/** The service's page, with what has come or been written since. Offline, what the device has. */
async function newestMessages(
  engine: Engine,
  id: string,
  page: MessagePage | null,
): Promise<Pick<MessageWindow, "items" | "hasMore">> {
  const local = await engine.store.latestMessages(id, HISTORY_PAGE_SIZE);
  // A full page suggests that there is more. If the device has exactly that many, the next load
  // finds none and sets hasMore to false.
  if (!page) return { items: local, hasMore: local.length === HISTORY_PAGE_SIZE };
  const items = await storedCopies(engine, page.messages);
  const [newest] = page.messages;
  // The page decides about everything up to its newest message. If that one stands at 50, a shown
  // message at 60 is added, but one at 40 that the page lacks is left out. An empty page sets no
  // end, so all that is shown or stored stays.
  const end = newest && { sortTs: newest.serverTs, id: newest.id };
  const shown = engine.state.get().messages[id]?.items ?? [];
  const byId = new Map(items.map((message) => [message.id, message]));
  // The stored messages come last, so they win over shown ones with the same id.
  for (const message of [...shown, ...local]) {
    if (!end || compareMessages(message, end) > 0) byId.set(message.id, message);
  }
  return { items: [...byId.values()].sort(compareMessages), hasMore: page.more };
}

/** Shows the stretch around a message. Fails when the service doesn't have it any more. */
export async function loadAround(engine: Engine, id: string, messageId: string): Promise<void> {
  // The version moves before the load, so whatever still loads for the former stretch is dropped
  // when it arrives.
  const version = moveWindow(engine, id);
  readingPlace(engine).atLatest = false;
  const page = await loadPage(engine, id, { around: messageId });
  const items = await storedCopies(engine, page.messages);
  // Thrown before the window changes, so a failed jump leaves the shown messages alone.
  if (!items.some((message) => message.id === messageId)) throw notAvailable();
  if (windowVersion(engine, id) !== version) return;
  changeWindow(engine, id, (window) => ({
    ...window,
    items,
    hasMore: page.more,
    detached: true,
    historyReady: true,
    preview: false,
  }));
}

/** Back to the newest messages. */
export async function loadLatest(engine: Engine, id: string): Promise<void> {
  const version = moveWindow(engine, id);
  const page = await loadPage(engine, id, {});
  const { items, hasMore } = await newestMessages(engine, id, page);
  if (windowVersion(engine, id) !== version) return;
  // The user may have gone to another conversation meanwhile, whose reading place must not be
  // touched.
  if (readingPlace(engine).conversationId === id) readingPlace(engine).isReady = true;
  changeWindow(engine, id, (window) => ({
    ...window,
    items,
    hasMore,
    detached: false,
    historyReady: true,
    preview: false,
  }));
}

/** Brings back the message that was in sight when the conversation was last read. */
export async function restoreReadingAnchor(engine: Engine, id: string, messageId: string): Promise<void> {
  // The first page may already show the message, and then nothing more is needed.
  await firstPage(engine, id);
  const isShown = () => engine.state.get().messages[id]?.items.some((message) => message.id === messageId);
  if (readingPlace(engine).conversationId !== id || isShown()) return;
  const local = await engine.store.latestMessages(id, HISTORY_PAGE_SIZE);
  if (!local.some((message) => message.id === messageId)) return await loadAround(engine, id, messageId);
  // If nothing is known of the service's place, more is assumed, so that scrolling up at least
  // tries.
  const hasMore = serverPlace(engine, id)?.more ?? true;
  engine.state.update((state) => setMessageWindow(state, id, local, hasMore));
}

/** Adds older messages before those that are shown. A failure is told to the user. */
export function loadOlder(engine: Engine, id: string): Promise<void> {
  const version = windowVersion(engine, id);
  // Scrolling asks many times, and calls with the same key share one load. After a jump the
  // version differs, so the new window doesn't wait for a load of the old one.
  return memory(engine).olderLoads.join(`${id}|${version}`, () => loadOlderPage(engine, id, version));
}

async function loadOlderPage(engine: Engine, id: string, version: number): Promise<void> {
  const window = engine.state.get().messages[id];
  // Items run from old to new, so the first is where the older ones join.
  const first = window?.items[0];
  if (!window?.hasMore || !first) return;
  const isCurrent = () => windowVersion(engine, id) === version;
  try {
    const { items, hasMore } = await messagesBefore(engine, id, first);
    if (!isCurrent()) return;
    engine.state.update((state) => {
      // Read again inside the update, since messages may have come during the load.
      const shown = state.messages[id]?.items ?? [];
      return setMessageWindow(state, id, [...items, ...shown], hasMore);
    });
  } catch (error) {
    // The user has left this stretch, so its failure is no longer worth a notice.
    if (!isCurrent()) return;
    engine.notice("error", errorMessageOr(error, "Couldn't load earlier messages. Try again."));
  }
}

async function messagesBefore(
  engine: Engine,
  id: string,
  first: LocalMessage,
): Promise<Pick<MessageWindow, "items" | "hasMore">> {
  const place = serverPlace(engine, id);
  // Once the service has no more, or its place isn't known, only the device's own messages are
  // left to page through.
  if (!place?.more) {
    const items = await engine.store.latestMessages(id, HISTORY_PAGE_SIZE, first);
    return { items, hasMore: items.length === HISTORY_PAGE_SIZE };
  }
  const { next, oldest } = place;
  const firstTs = first.serverTs ?? first.sortTs;
  // The service's own cursor goes first. Without one, the earlier of the two times counts: with
  // oldest at 500 and the first shown message at 480, the page ends before 480.
  const range = next
    ? { before: next.serverTs, beforeId: next.id }
    : { before: Math.min(oldest ?? firstTs, firstTs), beforeId: first.id };
  const page = await loadPage(engine, id, range);
  return { items: await storedCopies(engine, page.messages), hasMore: page.more };
}

export const WINDOWS: EngineArea = {
  frames: {
    /** What was opened while the service was away still lacks its newest page. */
    hello: (engine) => {
      // A jump or a return to the newest sets historyReady, so such a window isn't opened again.
      // An opening that still runs hasn't set it, and is overtaken by this one.
      const { conversationId } = readingPlace(engine);
      const window = conversationId && engine.state.get().messages[conversationId];
      if (window && !window.historyReady) void openConversation(engine, conversationId);
    },
  },
};
