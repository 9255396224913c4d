/** The account's backup as this device reads it, and what it remembers of it. */
import type { HistoryKeys } from "../../crypto/seed-keys";
import { ApiError } from "../api/api";
import { withQuery } from "../api/path";
import { type Engine, engineMemory } from "../engine/engine";
import type { LocalMessage } from "../messages/local-message";
import { HistoryBackupPage } from "../records/messages";
import { openMessage } from "./history-items";

const PAGE_SIZE = 500;
/** So many items are opened at once. Between them, the page does other things. */
const AT_ONCE = 50;

const CURSOR_KEY = "history.cursor";

/** By message, what the backup holds of it. */
export const backedUp = engineMemory(() => new Map<string, LocalMessage>());

/** The number of the last item up to which this device knows the backup. */
export async function historyCursor({ store }: Engine): Promise<number> {
  const cursor = await store.getValue(CURSOR_KEY);
  return typeof cursor === "number" ? cursor : 0;
}

export async function moveHistoryCursor({ store }: Engine, cursor: number): Promise<void> {
  await store.setValue(CURSOR_KEY, cursor);
}

/** This service keeps no history. */
export function isHistoryOff(error: unknown): boolean {
  return error instanceof ApiError && (error.code === "history_off" || error.status === 404);
}

interface BackupPart {
  messages: LocalMessage[];
  /** How many items these keys don't open. */
  unreadable: number;
}

/** What follows an item, part by part. Ends early when the account isn't live any more. */
export async function* readBackup(engine: Engine, after: number): AsyncGenerator<BackupPart> {
  const { history: keys } = engine.device;
  let cursor = after;
  for (let more = keys !== undefined; keys && more; ) {
    const place = withQuery("/v1/history/items", { after: cursor, limit: PAGE_SIZE });
    const page = await engine.api.json("GET", place, HistoryBackupPage, { isLarge: true });
    const items = page.items.filter(({ body }) => body);
    for (let start = 0; start < items.length; start += AT_ONCE) {
      if (engine.live.aborted) return;
      yield await openItems(keys, items.slice(start, start + AT_ONCE));
    }
    more = page.more && page.next > cursor;
    cursor = page.next;
    await moveHistoryCursor(engine, cursor);
  }
}

async function openItems(keys: HistoryKeys, items: HistoryBackupPage["items"]): Promise<BackupPart> {
  const opened = await Promise.allSettled(items.map((item) => openMessage(keys, item)));
  const messages = opened.flatMap((result) => (result.status === "fulfilled" && result.value) || []);
  return { messages, unreadable: opened.filter(({ status }) => status === "rejected").length };
}
