/** Reminders that have gone off show on each device once, however often the device hears of them. */
import { DAY_MS } from "../../../contract/time/durations";
import { path } from "../api/path";
import type { Engine } from "../engine/engine";
import { sectionOf } from "../lists/conversation-lists";
import { showReminderNotice } from "../notifications/notices";
import { reminderSubject } from "./reminder-subject";
import { isFinished, type ReminderItem } from "./reminders";

const SHOWN_KEY = "reminders.shown";
const MOST_REMEMBERED = 200;
const SHOWN_WITHIN = DAY_MS;

export async function showFiredReminders(engine: Engine): Promise<void> {
  // One after another, because `showReminder` reads the stored list and writes it back; side by
  // side, one could overwrite the entry of another.
  for (const item of engine.state.get().reminders.items) {
    const { id, firedAt } = item;
    if (firedAt === null || firedAt < Date.now() - SHOWN_WITHIN || isFinished(item)) continue;
    if (!(await showReminder(engine, item, firedAt))) continue;
    // The service only keeps count; nothing here depends on it.
    void engine.api.call("POST", path`/v1/reminders/${id}/ack`, { body: { firedAt } }).catch(() => {});
  }
}

/** False when this device has shown it before. */
async function showReminder(engine: Engine, item: ReminderItem, firedAt: number): Promise<boolean> {
  const { store } = engine;
  const stored = await store.getValue(SHOWN_KEY);
  const shown: unknown[] = Array.isArray(stored) ? stored : [];
  // The time is part of the entry, so a recurring reminder shows again at its next firing:
  // "r@1000" doesn't hold back "r@2000".
  const firing = `${item.id}@${firedAt}`;
  if (shown.includes(firing)) return false;
  // Stored before the notice appears, so a failure further down doesn't make it show twice. The
  // newest 200 are kept and this one is added, which makes 201 at most.
  await store.setValue(SHOWN_KEY, [...shown.slice(-MOST_REMEMBERED), firing]);

  const { note, ref, source } = item.content ?? {};
  // Content that this device can't open still gives a notice, with a general title and no place to
  // go to.
  const title = item.content ? await reminderSubject(engine, item.content) : "Reminder";
  const otherwise = source === "later" ? "A message you saved for later" : "Vantro reminder";
  engine.notice("info", `Reminder: ${title}`);
  const { conversationId, messageId } = ref ?? {};
  const section = sectionOf(engine.state.get().conversations[conversationId ?? ""]);
  const place = conversationId ? { section, conversationId, messageId, threadRoot: null } : null;
  // An empty note gives way to the general text too, not just a missing one.
  showReminderNotice(title, note || otherwise, place, store.name);
  return true;
}
