import { formatClockTime, formatDayLabel, isSameDay } from "../../i18n/dates";

/** When a lock or a mute ends. */
export function formatEndTime(time: number): string {
  const clock = formatClockTime(time);
  return isSameDay(time, Date.now()) ? clock : `${formatDayLabel(time)}, ${clock}`;
}
