/**
 * The service's pages of the open conversations: where the history of each goes on, and its newest page. A page that
 * arrives after its window has moved elsewhere is taken into the records, but moves nothing any more.
 */
import type { MessagePage } from "../../../../contract/messages/message-records";
import { isKeptByService, type LocalMessage } from "../../messages/local-message";
import { setMessageWindow } from "../../state/state-changes";
import { SharedLoads } from "../connection/shared-load";
import { type Engine, engineMemory } from "../engine";
import { readingPlace } from "../reading/reading-place";
import { fetchHistory, HISTORY_PAGE_SIZE, type HistoryCursor, type HistoryRange } from "./history";

interface ServerPlace {
  /** The oldest server time so far. */
  oldest: number | null;
  more: boolean;
  next: HistoryCursor | null;
}

const memory = engineMemory(() => ({
  /** By conversation, counts how often its window was opened or moved. */
  versions: new Map<string, number>(),
  places: new Map<string, ServerPlace>(),
  firstPages: new SharedLoads<MessagePage | null>(),
}));

export function windowVersion(engine: Engine, conversationId: string): number {
  return memory(engine).versions.get(conversationId) ?? 0;
}

/** From here on, loads for the window as it was are out of date. */
export function moveWindow(engine: Engine, conversationId: string): number {
  const version = windowVersion(engine, conversationId) + 1;
  memory(engine).versions.set(conversationId, version);
  return version;
}

export function serverPlace(engine: Engine, conversationId: string): ServerPlace | undefined {
  return memory(engine).places.get(conversationId);
}

export async function loadPage(
  engine: Engine,
  conversationId: string,
  range: HistoryRange,
): Promise<MessagePage> {
  const version = windowVersion(engine, conversationId);
  const page = await fetchHistory(engine, conversationId, range);
  if (windowVersion(engine, conversationId) === version) {
    const { places } = memory(engine);
    const before = range.before ? places.get(conversationId)?.oldest : null;
    places.set(conversationId, {
      oldest: page.messages.at(-1)?.serverTs ?? before ?? null,
      more: page.more,
      next: page.nextCursor ?? null,
    });
  }
  return page;
}

/** The window shows the snapshot's copies, which nobody may change yet. */
export function isPreview({ state }: Engine, conversationId: string): boolean {
  return state.get().messages[conversationId]?.preview === true;
}

/**
 * Whoever reads further up in what there was last time keeps their place when the newest messages come, from this one on.
 */
export function oldestInSight(engine: Engine, id: string): LocalMessage | undefined {
  const { conversationId, isFurtherUp } = readingPlace(engine);
  const window = engine.state.get().messages[id];
  if (conversationId !== id || !isFurtherUp || window?.historyReady) return undefined;
  return window?.items.find(isKeptByService);
}

/** Null when the service can't be reached. */
export function firstPage(engine: Engine, conversationId: string): Promise<MessagePage | null> {
  const version = windowVersion(engine, conversationId);
  return memory(engine).firstPages.join(`${conversationId}|${version}`, async () => {
    try {
      const page = await loadPage(engine, conversationId, {});
      const isWanted =
        windowVersion(engine, conversationId) === version && !oldestInSight(engine, conversationId);
      if (isWanted && isPreview(engine, conversationId)) {
        await replacePreview(engine, conversationId, page.more);
      }
      return page;
    } catch {
      return null;
    }
  });
}

async function replacePreview(engine: Engine, conversationId: string, more: boolean): Promise<void> {
  const items = await engine.store.latestMessages(conversationId, HISTORY_PAGE_SIZE);
  engine.state.update((state) => {
    const next = setMessageWindow(state, conversationId, items, more);
    const window = next.messages[conversationId];
    if (!window) return next;
    return { ...next, messages: { ...next.messages, [conversationId]: { ...window, preview: false } } };
  });
}
