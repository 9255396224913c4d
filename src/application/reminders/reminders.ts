/** The user's timed notes. The service knows when they are due, but not what they say. */
import * as v from "valibot";
import { orNull, record, text } from "../../../contract/reading/record";
import { isVisibleText } from "../../../contract/text/visible-text";
import { HOUR_MS, MINUTE_MS } from "../../../contract/time/durations";

export const REMINDER_RECURRENCES = ["daily", "weekdays", "weekly", "monthly"] as const;
export type ReminderRecurrence = (typeof REMINDER_RECURRENCES)[number];

export const REMINDER_STATES = ["scheduled", "fired", "done", "dismissed"] as const;

export const LONGEST_REMINDER_TITLE = 200;
export const LONGEST_REMINDER_NOTE = 1000;

const EVENING = 18;
const MORNING = 9;

/** The sealed part. */
export const ReminderContent = record({
  v: v.optional(v.number(), 1),
  title: text(LONGEST_REMINDER_TITLE),
  note: orNull(text(LONGEST_REMINDER_NOTE)),
  /** What the note is about; the kind "message" names a message. */
  ref: orNull(
    record({ kind: v.string(), conversationId: orNull(v.string()), messageId: orNull(v.string()) }),
  ),
  /** "personal", or "later" for one that stands for a saved message. */
  source: v.optional(v.string(), "personal"),
});
export type ReminderContent = v.InferOutput<typeof ReminderContent>;

export interface ReminderItem {
  id: string;
  /** Null when this device can't open it. */
  content: ReminderContent | null;
  dueAt: number;
  timeZone: string;
  recurrence: ReminderRecurrence | null;
  state: (typeof REMINDER_STATES)[number];
  firedAt: number | null;
  deliveryFailed: boolean;
  rev: number;
  completedAt: number | null;
}

export interface RemindersView {
  /** The service keeps reminders. */
  available: boolean;
  /** This device lacks the key that opens them. */
  locked: boolean;
  items: readonly ReminderItem[];
}

export function isValidReminderTitle(title: string): boolean {
  return isVisibleText(title) && title.trim().length <= LONGEST_REMINDER_TITLE;
}

export function isFinished({ state }: Pick<ReminderItem, "state">): boolean {
  return state === "done" || state === "dismissed";
}

/** The next quarter of an hour that is at least five minutes away. */
export function defaultReminderTime(now = Date.now()): number {
  const time = new Date(now + 5 * MINUTE_MS);
  return time.setMinutes(Math.ceil(time.getMinutes() / 15) * 15, 0, 0);
}

export type QuickReminderChoice = "10m" | "1h" | "evening" | "tomorrow";

export function quickReminderTime(choice: QuickReminderChoice, now = Date.now()): number {
  if (choice === "10m") return now + 10 * MINUTE_MS;
  if (choice === "1h") return now + HOUR_MS;
  if (choice === "tomorrow") return clockTime(now, 1, MORNING);
  const evening = clockTime(now, 0, EVENING);
  return evening > now ? evening : clockTime(now, 1, EVENING);
}

function clockTime(now: number, days: number, hour: number): number {
  const time = new Date(now);
  time.setDate(time.getDate() + days);
  return time.setHours(hour, 0, 0, 0);
}

/** Each group in the order in which it shows. */
export function groupReminders(items: readonly ReminderItem[]) {
  const firedAt = (item: ReminderItem) => item.firedAt ?? item.dueAt;
  const completedAt = (item: ReminderItem) => item.completedAt ?? item.dueAt;
  return {
    upcoming: items
      .filter(({ state }) => state === "scheduled")
      .sort((one, other) => one.dueAt - other.dueAt),
    overdue: items
      .filter(({ state }) => state === "fired")
      .sort((one, other) => firedAt(other) - firedAt(one)),
    done: items.filter(isFinished).sort((one, other) => completedAt(other) - completedAt(one)),
  };
}
