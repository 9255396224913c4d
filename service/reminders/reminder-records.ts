/** Reminders as the service keeps them: when they are due, but not what they say. */
import { DAY_MS } from "../../contract/time/durations";
import type { Service } from "../service";
import { nextTime, type Repeat } from "./repeat";

/** Devices that hear of it later than this don't show it any more. */
const SHOWN_WITHIN = DAY_MS;

export interface ReminderRecord {
  /** The user's and the reminder's own: two people who save the same message give it the same one. */
  id: string;
  userId: string;
  reminderId: string;
  sealed: string;
  /** When it goes off next, or the time at which it was to go off the last time. */
  dueAt: number;
  timeZone: string;
  repeat: Repeat | null;
  state: "scheduled" | "fired" | "done" | "dismissed";
  firedAt: number | null;
  /** The `firedAt` that a device has said it has shown. */
  shownAt: number | null;
  /** Grows with every change, so that a device notices what it hasn't seen yet. */
  rev: number;
  completedAt: number | null;
  /** It will go off by itself. */
  isWaiting: boolean;
}

export function reminderTables({ store }: Service) {
  const reminders = store.largeTable<ReminderRecord>("reminders");
  return {
    reminders,
    remindersOf: reminders.index("userId", "dueAt"),
    waiting: reminders.index("isWaiting", "dueAt"),
  };
}

export function forgetReminders(service: Service, userId: string): void {
  reminderTables(service).remindersOf.removeAll({ userId });
}

export function changeReminder(
  service: Service,
  record: ReminderRecord,
  change: Partial<Omit<ReminderRecord, "id" | "rev" | "isWaiting">>,
): ReminderRecord {
  const next = { ...record, ...change, rev: record.rev + 1 };
  const goesOffAgain = next.state === "fired" && next.dueAt > (next.firedAt ?? 0);
  const isWaiting = next.state === "scheduled" || goesOffAgain;
  return reminderTables(service).reminders.put({ ...next, isWaiting });
}

export function describeReminder(record: ReminderRecord, now: number) {
  const { reminderId: id, sealed, dueAt, timeZone, repeat, state, firedAt, rev, completedAt } = record;
  const wasMissed =
    state === "fired" && firedAt !== null && firedAt !== record.shownAt && firedAt < now - SHOWN_WITHIN;
  const delivery = wasMissed ? "failed" : null;
  return { id, sealed, dueAt, timeZone, repeat, state, firedAt, delivery, rev, completedAt };
}

/** When a repeating reminder goes off after a moment; the given time for any other. */
export function following({ repeat, timeZone, dueAt }: ReminderRecord, after: number): number {
  return repeat ? nextTime(repeat, timeZone, after) : dueAt;
}
