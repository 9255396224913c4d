/**
 * What reminders do without being asked: they follow the service, and the messages that are saved for later. Such a
 * message with a time has a reminder of its own, which goes off on all devices, also with the app closed on this one.
 */
import type { SavedItem } from "../../../contract/conversations/workspace-prefs";
import { toHex, utf8 } from "../../../contract/crypto/bytes";
import { ApiError } from "../api/api";
import { SharedLoad } from "../engine/connection/shared-load";
import { untilAnswered } from "../engine/connection/until-answered";
import { type Engine, type EngineArea, engineMemory } from "../engine/engine";
import { onSavedMessages } from "../preferences/workspace-prefs-sync";
import type { AppState } from "../state/app-state";
import { createReminder, patchReminder } from "./reminder-changes";
import { knownReminder, refreshReminders, remindersLoaded, remindersTold } from "./reminder-list";
import { isFinished, type ReminderItem } from "./reminders";

/** Whatever should have gone off longer ago than this has done so, or was never set in time. */
const LATE = 60_000;

const memory = engineMemory((engine) => ({
  saved: [] as readonly SavedItem[],
  /**
   * The reminders that were there when the service was asked for the saved messages. A newer one may belong to a
   * message that another device has saved since.
   */
  older: [] as readonly ReminderItem[],
  following: new SharedLoad(() => followSaved(engine)),
}));

function noteSaved(engine: Engine, saved: readonly SavedItem[], before: AppState): void {
  const known = memory(engine);
  known.saved = saved;
  known.older = before.reminders.items;
  void known.following.again();
}

async function followSaved(engine: Engine): Promise<void> {
  const { saved, older } = memory(engine);
  if (!engine.device.reminders || !(await remindersLoaded(engine))) return;
  const wanted = new Map<string, SavedItem>();
  for (const item of saved) {
    if (item.remindAt !== null && !item.done) wanted.set(await savedReminderId(item.messageId), item);
  }
  for (const [id, item] of wanted) await attempt(engine, () => remindOf(engine, id, item));
  for (const { id, content } of older) {
    const isOver = content?.source === "later" && !wanted.has(id);
    if (isOver) await attempt(engine, () => endReminder(engine, id));
  }
}

/** What can't be done without a line is tried again with the next list of saved messages. */
async function attempt(engine: Engine, step: () => Promise<unknown>): Promise<void> {
  if (engine.live.aborted) return;
  await untilAnswered(engine, step).catch((error) => {
    if (!(error instanceof ApiError)) throw error;
  });
}

async function remindOf(engine: Engine, id: string, { conversationId, messageId, remindAt }: SavedItem) {
  if (remindAt === null || remindAt < Date.now() - LATE) return;
  const known = knownReminder(engine, id);
  if (known?.dueAt === remindAt && !(isFinished(known) && remindAt > Date.now())) return;
  if (known) {
    await patchReminder(engine, id, { dueAt: remindAt });
    return;
  }
  const ref = { kind: "message", conversationId, messageId };
  const title = "Saved message";
  await createReminder(engine, { id, title, dueAt: remindAt, recurrence: null, ref, source: "later" });
}

async function endReminder(engine: Engine, id: string): Promise<void> {
  const known = knownReminder(engine, id);
  if (known && !isFinished(known)) await patchReminder(engine, id, { state: "done" });
}

/** The same on every device, so that a message never has two. */
async function savedReminderId(messageId: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", utf8(`later|${messageId}`)), 0, 16);
  return `later_${toHex(digest)}`;
}

export const REMINDERS: EngineArea = {
  goLive(engine) {
    onSavedMessages(engine, noteSaved);
  },
  refreshed: (engine) => void refreshReminders(engine),
  frames: {
    "reminders.changed": remindersTold,
    "reminder.due": remindersTold,
  },
};
