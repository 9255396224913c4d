/** How moments read in the user's language and clock style. */
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../contract/time/durations";
import { type AppPreferences, getPreferences } from "../application/preferences/prefs";
import { resolveUiLanguage } from "./language";
import { currentTexts, isTranslated, type Translate } from "./text";

interface MomentFormatter {
  format(time: number): string;
}

export interface DateFormatters {
  time: MomentFormatter;
  full: MomentFormatter;
  weekday: MomentFormatter;
  weekdayShort: MomentFormatter;
  date: MomentFormatter;
  dateWithYear: MomentFormatter;
  fullDate: MomentFormatter;
  /** "5 min ago", for languages whose catalog has no words for it. */
  relative: Intl.RelativeTimeFormat;
  relativeDays: Intl.RelativeTimeFormat;
}

/** The browser's formatters fail beyond it, and the times in messages are whatever their senders wrote. */
export const LATEST_TIME = 8.64e15;

/** As `<time>` wants it; nothing for a time that no calendar has. */
export function machineTime(time: number): string | undefined {
  return Math.abs(time) <= LATEST_TIME ? new Date(time).toISOString() : undefined;
}

/** Making a formatter costs far more than using it, and message lists format hundreds of times in a row. */
const formatters = new Map<string, DateFormatters>();

/** None means the runtime's own locale, so that British or Australian English keeps its order of day and month. */
export function formatterLocale(): string | undefined {
  const language = resolveUiLanguage(getPreferences().language);
  if (language !== "en") return language;
  return navigator.language.toLowerCase().startsWith("en") ? undefined : "en";
}

function hourCycleOptions(timeFormat: AppPreferences["timeFormat"]): Intl.DateTimeFormatOptions {
  if (timeFormat === "12") return { hourCycle: "h12" };
  return timeFormat === "24" ? { hourCycle: "h23" } : {};
}

export function getDateFormatters(): DateFormatters {
  const { timeFormat } = getPreferences();
  const locale = formatterLocale();
  const key = [locale, timeFormat, ...timeZoneOffsets()].join("|");
  const known = formatters.get(key);
  if (known) return known;
  const made = makeDateFormatters(locale, hourCycleOptions(timeFormat));
  formatters.set(key, made);
  return made;
}

/**
 * A formatter keeps the time zone that it was made in, but people travel with the app open. The offsets of winter and
 * summer tell zones apart, and asking for them costs next to nothing.
 */
function timeZoneOffsets(): number[] {
  const year = new Date().getFullYear();
  return [0, 6].map((month) => new Date(year, month).getTimezoneOffset());
}

function makeDateFormatters(locale: string | undefined, clock: Intl.DateTimeFormatOptions): DateFormatters {
  const formatter = (options: Intl.DateTimeFormatOptions): MomentFormatter => {
    const { format } = new Intl.DateTimeFormat(locale, options);
    return { format: (time) => format(Math.max(-LATEST_TIME, Math.min(time, LATEST_TIME))) };
  };
  const time: Intl.DateTimeFormatOptions = { hour: "numeric", minute: "2-digit", ...clock };
  const fullDate: Intl.DateTimeFormatOptions = { day: "numeric", month: "long", year: "numeric" };
  return {
    time: formatter(time),
    full: formatter({ weekday: "long", ...fullDate, ...time }),
    weekday: formatter({ weekday: "long" }),
    weekdayShort: formatter({ weekday: "short" }),
    date: formatter({ month: "short", day: "numeric" }),
    dateWithYear: formatter({ month: "short", day: "numeric", year: "numeric" }),
    fullDate: formatter(fullDate),
    relative: new Intl.RelativeTimeFormat(locale, { style: "short", numeric: "auto" }),
    relativeDays: new Intl.RelativeTimeFormat(locale),
  };
}

export function formatClockTime(time: number): string {
  return getDateFormatters().time.format(time);
}

export function formatFullDate(time: number): string {
  return getDateFormatters().full.format(time);
}

export function isSameDay(time: number, other: number): boolean {
  return calendarDaysBetween(time, other) === 0;
}

/** Counted in dates, not in hours: a day in which the clocks change is shorter or longer than the others. */
function calendarDaysBetween(time: number, later: number): number {
  const dayNumber = (moment: Date) =>
    Date.UTC(moment.getFullYear(), moment.getMonth(), moment.getDate()) / DAY_MS;
  return dayNumber(new Date(later)) - dayNumber(new Date(time));
}

/** The day of a moment: "Today", "Yesterday", the weekday within a week, else the date. */
export function formatDayLabel(time: number, now = Date.now()): string {
  const days = calendarDaysBetween(time, now);
  if (days === 0 || days === 1) return nearDay(days);
  const { weekday, date, fullDate } = getDateFormatters();
  if (days > 1 && days < 7) return weekday.format(time);
  return (isSameYear(time, now) ? date : fullDate).format(time);
}

function isSameYear(time: number, other: number): boolean {
  return new Date(time).getFullYear() === new Date(other).getFullYear();
}

/** Short, with the year where it is another one. */
export function formatDate(time: number, now = Date.now()): string {
  const { date, dateWithYear } = getDateFormatters();
  return (isSameYear(time, now) ? date : dateWithYear).format(time);
}

/** For what comes after "until": the clock time, and its day unless that is today. */
export function formatEnd(time: number, now = Date.now()): string {
  const clock = formatClockTime(time);
  return isSameDay(time, now) ? clock : `${formatDate(time, now)}, ${clock}`;
}

/** The shortest text that places a moment, for rows of a list: the clock time today, else the day. */
export function formatListTime(time: number, now = Date.now()): string {
  const days = calendarDaysBetween(time, now);
  if (days === 0) return formatClockTime(time);
  if (days === 1) return nearDay(days);
  return days > 1 && days < 7 ? getDateFormatters().weekdayShort.format(time) : formatDate(time, now);
}

function nearDay(daysAgo: 0 | 1): string {
  if (hasOwnWords()) return currentTexts()(daysAgo === 0 ? "time_today" : "time_yesterday");
  const [first = "", ...rest] = getDateFormatters().relative.format(-daysAgo, "day");
  return first.toLocaleUpperCase(formatterLocale()) + rest.join("");
}

/** For the middle of a sentence, where "yesterday" is no name as "Monday" is. */
export function inText(label: string): string {
  const [first = "", ...rest] = label;
  return label === nearDay(0) || label === nearDay(1)
    ? first.toLocaleLowerCase(formatterLocale()) + rest.join("")
    : label;
}

export function formatTimeAgo(time: number, now = Date.now()): string {
  const passed = now - time;
  if (passed < 45_000) return awayFromNow(0, "second", (t) => t("time_just_now"));
  const minutes = Math.round(passed / MINUTE_MS);
  if (minutes < 60) return awayFromNow(-minutes, "minute", (t) => t("time_min_ago", { n: minutes }));
  const hours = Math.round(passed / HOUR_MS);
  if (hours < 24) return awayFromNow(-hours, "hour", (t) => t("time_h_ago", { n: hours }));
  return formatDayLabel(time, now);
}

export function formatTimeUntil(time: number, now = Date.now()): string {
  const left = time - now;
  if (left <= 0) return awayFromNow(0, "second", (t) => t("time_now"));
  const minutes = Math.ceil(left / MINUTE_MS);
  if (minutes < 60) return awayFromNow(minutes, "minute", (t) => t("time_in_min", { n: minutes }));
  const hours = Math.round(left / HOUR_MS);
  if (hours < 24) return awayFromNow(hours, "hour", (t) => t("time_in_h", { n: hours }));
  const days = Math.round(left / DAY_MS);
  if (days < 14) {
    return awayFromNow(days, "day", (t) => t(days === 1 ? "time_in_day" : "time_in_days", { n: days }));
  }
  const date = formatDate(time, now);
  return hasOwnWords() ? currentTexts()("time_on", { date }) : date;
}

/** In the words of the catalog, or as the browser says it in a language whose catalog is short. */
function awayFromNow(
  amount: number,
  unit: "second" | "minute" | "hour" | "day",
  words: (t: Translate) => string,
): string {
  if (hasOwnWords()) return words(currentTexts());
  const { relative, relativeDays } = getDateFormatters();
  return (unit === "day" ? relativeDays : relative).format(amount, unit);
}

function hasOwnWords(): boolean {
  return isTranslated(resolveUiLanguage(getPreferences().language), "time_just_now");
}
