/** The account's backup as this device reads it, and what it remembers of it until the page ends. */
import type { HistoryKeys } from "../../../contract/crypto/seed-keys";
import { HistoryBackupPage } from "../../../contract/messages/message-records";
import { ApiError } from "../api/api";
import { withQuery } from "../api/path";
import { type Engine, engineMemory } from "../engine/engine";
import type { LocalMessage } from "../messages/local-message";
import { openMessage } from "./history-items";

const PAGE_SIZE = 500;
/** So many items are opened at once. Between them, the page does other things. */
const AT_ONCE = 50;

export const knownBackup = engineMemory(() => ({
  /** The number of the last item up to which this device knows the backup. */
  cursor: 0,
  /** By message, what the backup holds of it. */
  messages: new Map<string, LocalMessage>(),
}));

/** This service keeps no history. */
export function isHistoryOff(error: unknown): boolean {
  return error instanceof ApiError && (error.code === "history_off" || error.status === 404);
}

interface BackupPart {
  messages: LocalMessage[];
  /** How many items these keys don't open. */
  unreadable: number;
}

/** What this device doesn't know yet, part by part. Ends early when the account isn't live any more. */
export async function* readBackup(engine: Engine): AsyncGenerator<BackupPart> {
  const { history: keys } = engine.device;
  const known = knownBackup(engine);
  for (let more = keys !== undefined; keys && more; ) {
    const place = withQuery("/v1/history/items", { after: known.cursor, limit: PAGE_SIZE });
    const page = await engine.api.json("GET", place, HistoryBackupPage, { isLarge: true });
    const items = page.items.filter(({ body }) => body);
    for (let start = 0; start < items.length; start += AT_ONCE) {
      if (engine.live.aborted) return;
      yield await openItems(keys, items.slice(start, start + AT_ONCE));
    }
    more = page.more && page.next > known.cursor;
    known.cursor = page.next;
  }
}

async function openItems(keys: HistoryKeys, items: HistoryBackupPage["items"]): Promise<BackupPart> {
  const opened = await Promise.allSettled(items.map((item) => openMessage(keys, item)));
  const messages = opened.flatMap((result) => (result.status === "fulfilled" && result.value) || []);
  return { messages, unreadable: opened.filter(({ status }) => status === "rejected").length };
}
