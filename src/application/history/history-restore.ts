/**
 * Brings back what the account's devices have backed up, so that threads, files and searches know more than what has
 * been opened since the start.
 */
import { withQuery } from "../api/path";
import { currentPreview, publishSummaries, storeSummaryChange } from "../engine/conversation-summaries";
import { type Engine, engineMemory } from "../engine/engine";
import { changeMessage } from "../engine/message-status";
import type { LocalMessage } from "../messages/local-message";
import { HistoryBackupPage } from "../records/messages";
import type { HistoryKeys } from "../../crypto/seed-keys";
import { openMessage } from "./history-items";

const PAGE_SIZE = 500;
/** How many items are opened at once. Between them the page does other things. */
const AT_ONCE = 50;
/** A start reads this much of what was there before: older messages come from the service when they are asked for. */
const READ_AGAIN = 2000;
const CURSOR_KEY = "history.cursor";

export interface RestoredHistory {
  restored: number;
  unreadable: number;
}

/** What this page knows of the backup. */
export const backupMemory = engineMemory(() => ({
  isRead: false,
  /** By message, what the backup holds of it. */
  kept: new Map<string, LocalMessage>(),
}));

/** The number of the last item that this device knows of. */
export async function historyCursor({ store }: Engine): Promise<number> {
  const cursor = await store.getValue(CURSOR_KEY);
  return typeof cursor === "number" ? cursor : 0;
}

export async function moveHistoryCursor({ store }: Engine, cursor: number): Promise<void> {
  await store.setValue(CURSOR_KEY, cursor);
}

/** Fails when the service can't give the history. What can't be opened is only counted. */
export async function restoreHistory(
  engine: Engine,
  onProgress: (progress: RestoredHistory) => void,
): Promise<RestoredHistory> {
  const progress = { restored: 0, unreadable: 0 };
  const memory = backupMemory(engine);
  const cursor = await historyCursor(engine);
  const touched = new Set<string>();
  const start = memory.isRead ? cursor : Math.max(0, cursor - READ_AGAIN);
  for await (const { messages, unreadable, next } of readBackup(engine, start)) {
    const before = touched.size;
    for (const message of messages) {
      memory.kept.set(message.id, message);
      if (!(await mergeMessage(engine, message))) continue;
      progress.restored += 1;
      touched.add(message.conversationId);
    }
    progress.unreadable += unreadable;
    await moveHistoryCursor(engine, Math.max(next, await historyCursor(engine)));
    onProgress({ ...progress });
  }
  memory.isRead = true;
  await refreshPreviews(engine, touched);
  return progress;
}
