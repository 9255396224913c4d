/** The times of reminders as people read and type them. */
import { formatClockTime, formatDayLabel, isSameDay } from "../../i18n/dates";

export function reminderTimeLabel(time: number, now = Date.now()): string {
  const tomorrow = new Date(now);
  tomorrow.setDate(tomorrow.getDate() + 1);
  const day = isSameDay(time, tomorrow.getTime()) ? "Tomorrow" : formatDayLabel(time, now);
  return `${day} ${formatClockTime(time)}`;
}

/** What a date and time field holds: local time, to the minute. */
export function toDateTimeLocal(time: number): string {
  const date = new Date(time);
  const two = (value: number) => String(value).padStart(2, "0");
  const day = [String(date.getFullYear()).padStart(4, "0"), two(date.getMonth() + 1), two(date.getDate())];
  return `${day.join("-")}T${two(date.getHours())}:${two(date.getMinutes())}`;
}

export function parseDateTimeLocal(text: string): number | null {
  const time = new Date(text).getTime();
  return Number.isNaN(time) ? null : time;
}
