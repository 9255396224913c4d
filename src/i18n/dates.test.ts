import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import {
  formatClockTime,
  formatDayLabel,
  formatFullDate,
  formatListTime,
  formatTimeAgo,
  formatTimeUntil,
  formatterLocale,
  getDateFormatters,
  inText,
} from "./dates";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/** A Friday. */
const NOW = new Date(2026, 4, 15, 9, 5).getTime();

beforeEach(() => {
  // A browser that isn't English itself makes English mean the plain locale, wherever the test runs.
  vi.spyOn(navigator, "language", "get").mockReturnValue("de-DE");
  updatePreferences({ language: "en" });
});

afterEach(() => {
  vi.restoreAllMocks();
  resetPreferences();
});

describe("days", () => {
  test.each([
    [new Date(2026, 4, 15, 0, 0), "Today", "12:00 AM"],
    [new Date(2026, 4, 14, 23, 59), "Yesterday", "Yesterday"],
    [new Date(2026, 4, 13), "Wednesday", "Wed"],
    [new Date(2026, 4, 9, 23, 59), "Saturday", "Sat"],
    [new Date(2026, 4, 8, 23, 59), "May 8", "May 8"],
    [new Date(2025, 11, 31), "December 31, 2025", "Dec 31, 2025"],
    [new Date(2026, 4, 16), "May 16", "May 16"],
  ])("%s reads %s, in a list %s", (time, label, inList) => {
    expect(formatDayLabel(time.getTime(), NOW)).toBe(label);
    expect(formatListTime(time.getTime(), NOW).replace(/\s/g, " ")).toBe(inList);
  });
});

test.each([
  [-MINUTE, "just now"],
  [44_999, "just now"],
  [45_000, "1 min ago"],
  [59.6 * MINUTE, "1 h ago"],
  [HOUR, "1 h ago"],
  [23.6 * HOUR, "Yesterday"],
  [DAY, "Yesterday"],
])("%d ms ago reads %s", (passed, text) => {
  expect(formatTimeAgo(NOW - passed, NOW)).toBe(text);
});

test("in a sentence, yesterday is written small and Monday isn't", () => {
  expect(["Yesterday", "Today", "Monday"].map(inText)).toEqual(["yesterday", "today", "Monday"]);
});

test.each([
  [0, "now"],
  [1, "in 1 min"],
  [59.6 * MINUTE, "in 1 h"],
  [90 * MINUTE, "in 2 h"],
  [23.6 * HOUR, "in 1 day"],
  [DAY, "in 1 day"],
  [13 * DAY, "in 13 days"],
  [14 * DAY, "on May 29"],
])("in %d ms reads %s", (left, text) => {
  expect(formatTimeUntil(NOW + left, NOW)).toBe(text);
});

test("the clock follows the preference, then the language", () => {
  const midnight = new Date(2026, 4, 15, 0, 7).getTime();
  updatePreferences({ timeFormat: "24" });
  expect(formatClockTime(midnight)).toBe("00:07");
  updatePreferences({ timeFormat: "12", language: "de" });
  expect(formatClockTime(midnight)).toMatch(/^12:07\sAM$/);
  updatePreferences({ timeFormat: "auto" });
  expect(formatClockTime(midnight)).toBe("0:07");
  expect(formatDayLabel(new Date(2026, 4, 13).getTime(), NOW)).toBe("Mittwoch");
});

test("an English browser keeps its own regional dates", () => {
  expect(formatterLocale()).toBe("en");
  vi.spyOn(navigator, "language", "get").mockReturnValue("en-GB");
  expect(formatterLocale()).toBeUndefined();
});

test("a moment that no calendar has doesn't break what shows it", () => {
  const labels = [formatClockTime, formatFullDate, formatDayLabel, formatListTime, formatTimeUntil];
  for (const label of labels) expect(label(1e300)).toBeTypeOf("string");
});

test("formatters are made once", () => {
  expect(getDateFormatters()).toBe(getDateFormatters());
});

test("a language whose catalog is short says it as the browser does", () => {
  updatePreferences({ language: "de" });
  const ago = [10_000, 5 * MINUTE, 3 * HOUR, DAY].map((passed) => formatTimeAgo(NOW - passed, NOW));
  expect(ago).toEqual(["jetzt", "vor 5 Min.", "vor 3 Std.", "Gestern"]);
  const until = [0, HOUR, DAY, 20 * DAY].map((left) => formatTimeUntil(NOW + left, NOW));
  expect(until).toEqual(["jetzt", "in 1 Std.", "in 1 Tag", "4. Juni"]);
});

test("clock and day follow the computer into another time zone", () => {
  updatePreferences({ timeFormat: "24" });
  const moment = Date.UTC(2026, 4, 15, 20, 30);
  const { TZ } = process.env;
  try {
    process.env.TZ = "Europe/Lisbon";
    expect([formatClockTime(moment), formatDayLabel(moment, moment + HOUR)]).toEqual(["21:30", "Today"]);
    process.env.TZ = "Asia/Tokyo";
    expect([formatClockTime(moment), formatFullDate(moment)]).toEqual([
      "05:30",
      "Saturday, May 16, 2026 at 05:30",
    ]);
  } finally {
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
  }
});
