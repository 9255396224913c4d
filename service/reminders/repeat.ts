/** When a repeating reminder goes off next: at the same time of the day in the zone where it was set. */
import { DAY_MS } from "../../contract/time/durations";
import { zonedWallClock } from "../../contract/time/zoned-time";
import { momentOf } from "../zoned-moment";

/** No two times are further apart than the longest months. */
const LONGEST_GAP_DAYS = 32;

export interface Repeat {
  recurrence: "daily" | "weekdays" | "weekly" | "monthly";
  /** HH:MM */
  localTime: string;
  /** YYYY-MM-DD, the first one's. It tells the day of the week or of the month. */
  anchorDate: string;
}

/** The first time after a moment. */
export function nextTime(
  { recurrence, localTime, anchorDate }: Repeat,
  timeZone: string,
  after: number,
): number {
  const anchor = new Date(anchorDate);
  const today = zonedWallClock(after, timeZone);
  const firstDay = Math.max(anchor.getTime(), today - (today % DAY_MS));
  for (let day = 0; day <= LONGEST_GAP_DAYS; day++) {
    const date = new Date(firstDay + day * DAY_MS);
    if (!FALLS_ON[recurrence](date, anchor)) continue;
    const time = momentOf(Date.parse(`${date.toISOString().slice(0, 10)}T${localTime}Z`), timeZone);
    if (time > after) return time;
  }
  throw new Error(`Nothing follows ${after} in ${recurrence} ${anchorDate} ${localTime} ${timeZone}`);
}

/** Dates are those of a calendar, as their midnight in UTC. */
const FALLS_ON: Record<Repeat["recurrence"], (date: Date, anchor: Date) => boolean> = {
  daily: () => true,
  weekdays: (date) => date.getUTCDay() % 6 !== 0,
  weekly: (date, anchor) => date.getUTCDay() === anchor.getUTCDay(),
  // Where a month is too short, its last day stands in.
  monthly: (date, anchor) => date.getUTCDate() === Math.min(anchor.getUTCDate(), lastDayOfMonth(date)),
};

function lastDayOfMonth(date: Date): number {
  return new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1, 0)).getUTCDate();
}
