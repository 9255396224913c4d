/**
 * What the open conversation shows of its messages: the newest ones, or a stretch around one of them, growing towards
 * the past as the user scrolls. Whatever a newer opening or jump has overtaken changes nothing.
 */
import type { MessagePage } from "../../../../contract/messages/message-records";
import { compareMessages, isKeptByService, type LocalMessage } from "../../messages/local-message";
import { errorMessageOr } from "../../readable-error";
import type { MessageWindow } from "../../state/app-state";
import { keepNewest, setMessageWindow } from "../../state/state-changes";
import { syncCalls } from "../call-log";
import { SharedLoads } from "../connection/shared-load";
import { untilAnswered } from "../connection/until-answered";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { conversationSummary } from "../reading/conversation-summaries";
import { readOn } from "../reading/reading";
import { readingPlace } from "../reading/reading-place";
import { summariesLoaded, syncSummaries } from "../reading/summary-sync";
import {
  firstPage,
  isPreview,
  loadPage,
  moveWindow,
  oldestInSight,
  serverPlace,
  windowVersion,
} from "./first-page";
import { HISTORY_PAGE_SIZE, notAvailable, storedCopies } from "./history";
import { keepUnsentBehind } from "./message-status";

const memory = engineMemory(() => ({
  openings: 0,
  /** Of the newest messages, by the opening that they are for. */
  firstLoads: new SharedLoads<void>(),
  olderLoads: new SharedLoads<void>(),
}));

/** Null when no conversation is on screen any more. */
export async function openConversation(engine: Engine, id: string | null): Promise<void> {
  const own = memory(engine);
  own.openings += 1;
  const opening = own.openings;
  const place = readingPlace(engine);
  if (place.conversationId !== null && place.conversationId !== id) closeWindow(engine, place.conversationId);
  Object.assign(place, { conversationId: id, atLatest: false, isFurtherUp: false, isReady: false });
  if (id === null) return;

  const version = moveWindow(engine, id);
  engine.snapshots.opened(id);
  // The end of what was shown last stays until the newest messages are there, unless it was an older stretch.
  const known = engine.state.get().local[id];
  changeWindow(engine, id, (window) => ({
    ...window,
    items: window.detached ? [] : keepNewest(window, HISTORY_PAGE_SIZE).items,
    unreadAfter: known && known.unread > 0 ? known.readUpTo : null,
    hasMore: false,
    opening,
    historyReady: false,
    detached: false,
    preview: window.preview === true && window.items.length > 0,
  }));
  const isOvertaken = () => own.openings !== opening || windowVersion(engine, id) !== version;
  await own.firstLoads.join(`${opening}`, () => loadFirst(engine, id, isOvertaken));
  if (!isOvertaken()) void loadMissing(engine);
}

async function loadFirst(engine: Engine, id: string, isOvertaken: () => boolean): Promise<void> {
  const page = firstPage(engine, id);
  if (isPreview(engine, id)) await addUnsentToPreview(engine, id);
  await summariesLoaded(engine);
  const { unread, readUpTo } = await conversationSummary(engine, id);
  const first = await page;
  if (isOvertaken()) return;
  if (first || !isPreview(engine, id)) {
    const newest = await filledWithMain(engine, id, await newestMessages(engine, id, first), isOvertaken);
    const isStaying = first !== null && (await stayFurtherUp(engine, id, newest));
    if (isOvertaken()) return;
    readingPlace(engine).isReady = true;
    changeWindow(engine, id, (window) => ({
      ...(isStaying ? window : withNewest(window, newest, first !== null)),
      unreadAfter: unread > 0 ? readUpTo : null,
    }));
    void syncCalls(engine, id);
  }
}

/**
 * Ends once the open conversation has its newest messages, or can't have them. A service that is only busy comes back
 * without a word; after an absence it says hello.
 */
export function loadMissing(engine: Engine): Promise<void> {
  const own = memory(engine);
  const { openings: opening } = own;
  const { conversationId: id } = readingPlace(engine);
  const load = async () => {
    const isMissing = id !== null && engine.state.get().messages[id]?.historyReady === false;
    if (!isMissing || own.openings !== opening) return;
    await markMissed(engine, id);
    await loadLatest(engine, id).finally(() => {
      // Without it, one reads on in what is there.
      if (own.openings !== opening) return;
      readingPlace(engine).isReady = true;
      readOn(engine);
    });
    void syncCalls(engine, id);
  };
  return own.firstLoads.join(`${opening}`, () => untilAnswered(engine, load).catch(() => {}));
}

/** What isn't there yet hasn't been read, even by whoever stands at the end: a line is to stand above it. */
async function markMissed(engine: Engine, id: string): Promise<void> {
  Object.assign(readingPlace(engine), { atLatest: false, isReady: false });
  await syncSummaries(engine);
  const { unread, readUpTo } = await conversationSummary(engine, id);
  changeWindow(engine, id, (window) => ({ ...window, unreadAfter: unread > 0 ? readUpTo : null }));
}

/** Whoever comes back gets the newest messages first. */
function closeWindow(engine: Engine, id: string): void {
  if (!engine.state.get().messages[id]) return;
  changeWindow(engine, id, (window) => ({ ...keepNewest(window, HISTORY_PAGE_SIZE), opening: undefined }));
}

/** What was written just before the last quit is newer than the snapshot, and nobody should write it twice. */
async function addUnsentToPreview(engine: Engine, id: string): Promise<void> {
  const { items = [], hasMore = false } = engine.state.get().messages[id] ?? {};
  const all = await withOwnEntries(engine, id, items, hasMore);
  if (!isPreview(engine, id)) return;
  changeWindow(engine, id, (window) => {
    const shown = new Set(window.items.map((message) => message.id));
    const added = all.filter((message) => !shown.has(message.id));
    return added.length > 0
      ? { ...window, items: [...window.items, ...added].sort(compareMessages) }
      : window;
  });
}

function changeWindow(engine: Engine, id: string, change: (window: MessageWindow) => MessageWindow): void {
  engine.state.update((state) => ({
    ...state,
    messages: { ...state.messages, [id]: change(state.messages[id] ?? { items: [], hasMore: false }) },
  }));
}

interface Newest {
  items: readonly LocalMessage[];
  hasMore: boolean;
  /** What stands behind it has come or been written since. */
  end?: Pick<LocalMessage, "sortTs" | "id">;
}

/** The service's page, and what the device has beyond it. Offline, only that. */
async function newestMessages(engine: Engine, id: string, page: MessagePage | null): Promise<Newest> {
  const newest = page?.messages[0];
  if (newest) await keepUnsentBehind(engine, { ...newest, sortTs: newest.serverTs });
  const local = await engine.store.latestMessages(id, HISTORY_PAGE_SIZE);
  if (!page) return { items: local, hasMore: local.length === HISTORY_PAGE_SIZE, end: local.at(-1) };
  const end = newest && { sortTs: newest.serverTs, id: newest.id };
  const later = local.filter((message) => !end || compareMessages(message, end) > 0);
  const items = await withOwnEntries(engine, id, await storedCopies(engine, page.messages), page.more);
  return { items: [...items, ...later], hasMore: page.more, end };
}

const FEWEST_MAIN = 20;
const MOST_FURTHER_PAGES = 3;
const MOST_PAGES_TO_READER = 20;

/**
 * Replies stand in their threads: a page of them alone would empty the view until the next one comes. What one is reading
 * further up stays there.
 */
async function filledWithMain(
  engine: Engine,
  id: string,
  newest: Newest,
  isOvertaken: () => boolean,
): Promise<Newest> {
  let { items, hasMore } = newest;
  const countMain = () => items.filter(({ threadRootId }) => threadRootId === null).length;
  for (let page = 0; hasMore && !isOvertaken(); page++) {
    const mostPages = passedOver(engine, id, items) ? MOST_PAGES_TO_READER : MOST_FURTHER_PAGES;
    const isFilled = mostPages === MOST_FURTHER_PAGES && countMain() >= FEWEST_MAIN;
    if (isFilled || page >= mostPages) break;
    const [first] = items;
    const older = first && (await messagesBefore(engine, id, first).catch(() => null));
    if (!older) break;
    items = [...older.items, ...items];
    hasMore = older.hasMore;
  }
  return { ...newest, items, hasMore };
}

/** What one is reading further up, when it is older than all of these. */
function passedOver(engine: Engine, id: string, [first]: readonly LocalMessage[]): LocalMessage | null {
  const read = oldestInSight(engine, id);
  return read && first && compareMessages(read, first) < 0 ? read : null;
}

/** So much has come that the newest messages don't reach what one is reading: the window stays there. */
async function stayFurtherUp(engine: Engine, id: string, { items, hasMore }: Newest): Promise<boolean> {
  const read = hasMore && passedOver(engine, id, items);
  if (!read) return false;
  const around = loadAround(engine, id, read.id, windowVersion(engine, id));
  return await around.then(
    () => true,
    // It may have been deleted meanwhile.
    () => false,
  );
}

/** Messages may have come, or changed, since these were read: the window shows them as they are now. */
function withNewest(
  window: MessageWindow,
  { items, hasMore, end }: Newest,
  historyReady: boolean,
): MessageWindow {
  const shown = window.preview ? [] : window.items;
  const byId = new Map(items.map((message) => [message.id, message]));
  for (const message of shown) {
    if (byId.has(message.id) || !end || compareMessages(message, end) > 0) byId.set(message.id, message);
  }
  return {
    ...window,
    items: [...byId.values()].sort(compareMessages),
    hasMore,
    detached: false,
    historyReady,
    preview: false,
  };
}

/**
 * Adds to the service's pages what it doesn't keep: from the first of these messages on, or all when there are none before
 * it.
 */
async function withOwnEntries(
  engine: Engine,
  id: string,
  messages: readonly LocalMessage[],
  hasMore: boolean,
  before?: LocalMessage,
): Promise<LocalMessage[]> {
  const [first] = messages;
  const own = await engine.store.findMessages(
    (message) =>
      !isKeptByService(message) &&
      !messages.includes(message) &&
      (!hasMore || (first !== undefined && compareMessages(message, first) > 0)) &&
      (!before || compareMessages(message, before) < 0),
    Number.POSITIVE_INFINITY,
    id,
  );
  return [...messages, ...own].sort(compareMessages);
}

/**
 * Shows the stretch around a message. Fails when the service doesn't have it any more. With a `version` it is a part of the
 * load that the version stands for, and overtakes nothing.
 */
export async function loadAround(
  engine: Engine,
  id: string,
  messageId: string,
  version = moveWindow(engine, id),
): Promise<void> {
  const page = await loadPage(engine, id, { around: messageId });
  // Somebody may be reading what is shown beside it.
  const shown = (engine.state.get().messages[id]?.items ?? []).filter(isKeptByService);
  const beside = shown.some((message) => message.id === messageId) ? shown : [];
  const messages = await storedCopies(engine, [...page.messages, ...beside]);
  if (!messages.some((message) => message.id === messageId)) throw notAvailable();
  const items = await withOwnEntries(engine, id, messages, page.more, messages.at(-1));
  if (windowVersion(engine, id) !== version) return;
  readingPlace(engine).atLatest = false;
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
  const isOvertaken = () => windowVersion(engine, id) !== version;
  const newest = await filledWithMain(engine, id, await newestMessages(engine, id, page), isOvertaken);
  const isStaying = await stayFurtherUp(engine, id, newest);
  if (isOvertaken()) return;
  if (readingPlace(engine).conversationId === id) readingPlace(engine).isReady = true;
  if (!isStaying) changeWindow(engine, id, (window) => withNewest(window, newest, true));
}

/** Adds older messages before those that are shown. A failure is told to the user. */
export function loadOlder(engine: Engine, id: string): Promise<void> {
  const version = windowVersion(engine, id);
  // Whoever sees that a page has come may ask for the next one before its load has ended.
  const first = engine.state.get().messages[id]?.items[0]?.id;
  return memory(engine).olderLoads.join(`${id}|${version}|${first}`, () =>
    loadOlderPage(engine, id, version),
  );
}

async function loadOlderPage(engine: Engine, id: string, version: number): Promise<void> {
  const window = engine.state.get().messages[id];
  const first = window?.items[0];
  if (!window?.hasMore || !first) return;
  // The window may have let go of its oldest messages meanwhile, and would have a gap after these.
  const isCurrent = () =>
    windowVersion(engine, id) === version &&
    engine.state.get().messages[id]?.items.some((message) => message.id === first.id);
  try {
    const { items, hasMore } = await messagesBefore(engine, id, first);
    if (!isCurrent()) return;
    engine.state.update((state) => {
      const shown = state.messages[id]?.items ?? [];
      return setMessageWindow(state, id, [...items, ...shown], hasMore);
    });
  } catch (error) {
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
  const stored = await engine.store.latestMessages(id, HISTORY_PAGE_SIZE, first);
  if (!place?.more) return { items: stored, hasMore: stored.length === HISTORY_PAGE_SIZE };
  const { next, oldest } = place;
  // The window has let go of some that came after the last page.
  const between = oldest === null ? [] : stored.filter(({ sortTs }) => sortTs >= oldest);
  if (between.length > 0) return { items: between, hasMore: true };
  const firstTs = first.serverTs ?? first.sortTs;
  const range = next
    ? { before: next.serverTs, beforeId: next.id }
    : { before: Math.min(oldest ?? firstTs, firstTs), beforeId: first.id };
  const page = await loadPage(engine, id, range);
  const messages = await storedCopies(engine, page.messages);
  return { items: await withOwnEntries(engine, id, messages, page.more, first), hasMore: page.more };
}

export const WINDOWS: EngineArea = {
  frames: {
    /** What was opened while the service was away still lacks its newest page. */
    hello: (engine) => void loadMissing(engine),
  },
};
