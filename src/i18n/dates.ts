/** How moments and amounts read in the user's language and clock style. */
import { type AppPreferences, getPreferences } from "../application/prefs";
import { resolveUiLanguage } from "./language";
import { currentTexts } from "./text";

export interface DateFormatters {
  time: Intl.DateTimeFormat;
  full: Intl.DateTimeFormat;
  weekday: Intl.DateTimeFormat;
  weekdayShort: Intl.DateTimeFormat;
  date: Intl.DateTimeFormat;
  fullDate: Intl.DateTimeFormat;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const KIB = 1024;
const MIB = 1024 * KIB;
const GIB = 1024 * MIB;

/** Making a formatter costs far more than using it, and message lists format hundreds of times in a row. */
const formatters = new Map<string, DateFormatters>();

/** None means the runtime's own locale, so that British or Australian English keeps its order of day and month. */
export function formatterLocale(): string | undefined {
  const language = resolveUiLanguage(getPreferences().language);
  if (language !== "en") return language;
  return navigator.language.toLowerCase().startsWith("en") ? undefined : "en";
}

export function hourCycleOptions(timeFormat: AppPreferences["timeFormat"]): Intl.DateTimeFormatOptions {
  if (timeFormat === "12") return { hourCycle: "h12" };
  return timeFormat === "24" ? { hourCycle: "h23" } : {};
}

export function getDateFormatters(): DateFormatters {
  const { timeFormat } = getPreferences();
  const locale = formatterLocale();
  const key = `${locale ?? ""}|${timeFormat}`;
  const known = formatters.get(key);
  if (known) return known;
  const made = makeDateFormatters(locale, hourCycleOptions(timeFormat));
  formatters.set(key, made);
  return made;
}

function makeDateFormatters(locale: string | undefined, clock: Intl.DateTimeFormatOptions): DateFormatters {
  const formatter = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(locale, options);
  const time: Intl.DateTimeFormatOptions = { hour: "numeric", minute: "2-digit", ...clock };
  const fullDate: Intl.DateTimeFormatOptions = { day: "numeric", month: "long", year: "numeric" };
  return {
    time: formatter(time),
    full: formatter({ weekday: "long", ...fullDate, ...time }),
    weekday: formatter({ weekday: "long" }),
    weekdayShort: formatter({ weekday: "short" }),
    date: formatter({ month: "short", day: "numeric" }),
    fullDate: formatter(fullDate),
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
    Date.UTC(moment.getFullYear(), moment.getMonth(), moment.getDate()) / DAY;
  return dayNumber(new Date(later)) - dayNumber(new Date(time));
}

/** The day of a moment: "Today", "Yesterday", the weekday within a week, else the date. */
export function formatDayLabel(time: number, now = Date.now()): string {
  const days = calendarDaysBetween(time, now);
  if (days === 0) return currentTexts()("time_today");
  if (days === 1) return currentTexts()("time_yesterday");
  const { weekday, date, fullDate } = getDateFormatters();
  if (days > 1 && days < 7) return weekday.format(time);
  const sameYear = new Date(time).getFullYear() === new Date(now).getFullYear();
  return (sameYear ? date : fullDate).format(time);
}

/** The shortest text that places a moment, for rows of a list: the clock time today, else the day. */
export function formatListTime(time: number, now = Date.now()): string {
  const days = calendarDaysBetween(time, now);
  if (days === 0) return formatClockTime(time);
  if (days === 1) return currentTexts()("time_yesterday");
  const { weekdayShort, date } = getDateFormatters();
  return (days > 1 && days < 7 ? weekdayShort : date).format(time);
}

export function formatTimeAgo(time: number, now = Date.now()): string {
  const passed = now - time;
  const t = currentTexts();
  if (passed < 45_000) return t("time_just_now");
  if (passed < HOUR) return t("time_min_ago", { n: Math.round(passed / MINUTE) });
  if (passed < DAY) return t("time_h_ago", { n: Math.round(passed / HOUR) });
  return formatDayLabel(time, now);
}

export function formatTimeUntil(time: number, now = Date.now()): string {
  const left = time - now;
  const t = currentTexts();
  if (left <= 0) return t("time_now");
  if (left < HOUR) return t("time_in_min", { n: Math.ceil(left / MINUTE) });
  if (left < DAY) return t("time_in_h", { n: Math.round(left / HOUR) });
  const days = Math.round(left / DAY);
  if (days === 1) return t("time_in_day", { n: days });
  return days < 14
    ? t("time_in_days", { n: days })
    : t("time_on", { date: getDateFormatters().date.format(time) });
}

export function formatMemberCount(count: number): string {
  return currentTexts()(count === 1 ? "members_one" : "members_n", { n: count });
}

export function formatByteSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < MIB) return `${decimal(bytes / KIB, bytes < 10 * KIB ? 1 : 0)} KB`;
  if (bytes < GIB) return `${decimal(bytes / MIB, 1)} MB`;
  return `${decimal(bytes / GIB, 1)} GB`;
}

/** With the language's decimal mark, but in the digits that belong to the Latin letters of the unit. */
function decimal(value: number, fractionDigits: number): string {
  return value.toLocaleString(formatterLocale(), {
    minimumFractionDigits: fractionDigits,
    maximumFractionDigits: fractionDigits,
    useGrouping: false,
    numberingSystem: "latn",
  });
}
