/** When a meeting takes place again: at the same time of the day in the zone in which it was planned. */
import { DAY_MS } from "../../contract/time/durations";
import { zonedWallClock } from "../../contract/time/zoned-time";
import { momentOf } from "../zoned-moment";

export type Repeat = "weekly" | "biweekly" | "monthly" | "yearly";

export interface Series {
  /** The first time. */
  startsAt: number;
  timeZone: string;
  repeat: Repeat | null;
}

/** The first start after a moment; null when there is none. */
export function nextStart({ startsAt, timeZone, repeat }: Series, after: number): number | null {
  if (startsAt > after) return startsAt;
  if (repeat === null) return null;
  const first = new Date(zonedWallClock(startsAt, timeZone));
  for (let turn = 1; ; turn++) {
    const shown = SHOWN_AT[repeat](first, turn).getTime();
    // No clock is a whole day away from any other.
    if (shown + DAY_MS <= after) continue;
    const start = momentOf(shown, timeZone);
    if (start > after) return start;
  }
}

/** What the zone's clocks and calendars show when a meeting comes round, as the time that shows it in UTC. */
const SHOWN_AT: Record<Repeat, (first: Date, turn: number) => Date> = {
  weekly: (first, turn) => new Date(first.getTime() + turn * 7 * DAY_MS),
  biweekly: (first, turn) => new Date(first.getTime() + turn * 14 * DAY_MS),
  monthly: (first, turn) => sameWeekdayOf(monthsLater(first, turn), first),
  // In other years the last day of February stands in for the 29th.
  yearly: (first, turn) => monthsLater(first, turn * 12),
};

/** On the same day of the month, or on its last one. */
function monthsLater(date: Date, months: number): Date {
  const later = new Date(date);
  later.setUTCMonth(date.getUTCMonth() + months);
  if (later.getUTCDate() !== date.getUTCDate()) later.setUTCDate(0);
  return later;
}

/** Such as the second Tuesday. A fifth one stands for the last, which every month has. */
function sameWeekdayOf(month: Date, first: Date): Date {
  const week = Math.floor((first.getUTCDate() - 1) / 7);
  const found = new Date(month);
  found.setUTCDate(1);
  const untilWeekday = (first.getUTCDay() - found.getUTCDay() + 7) % 7;
  found.setUTCDate(1 + untilWeekday + week * 7);
  if (found.getUTCMonth() !== month.getUTCMonth()) found.setTime(found.getTime() - 7 * DAY_MS);
  return found;
}
