import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { resetPreferences, updatePreferences } from "../application/prefs";
import {
  formatByteSize,
  formatClockTime,
  formatDayLabel,
  formatListTime,
  formatMemberCount,
  formatTimeAgo,
  formatTimeUntil,
  formatterLocale,
  getDateFormatters,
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
    [new Date(2025, 11, 31), "December 31, 2025", "Dec 31"],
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
  [HOUR, "1 h ago"],
  [DAY, "Yesterday"],
])("%d ms ago reads %s", (passed, text) => {
  expect(formatTimeAgo(NOW - passed, NOW)).toBe(text);
});

test.each([
  [0, "now"],
  [1, "in 1 min"],
  [90 * MINUTE, "in 2 h"],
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

test("formatters are made once", () => {
  expect(getDateFormatters()).toBe(getDateFormatters());
});

test.each([
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [10 * 1024, "10 KB"],
  [5.25 * 1024 ** 2, "5.3 MB"],
  [4 * 1024 ** 3, "4.0 GB"],
])("%d bytes read %s", (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});

test("amounts follow the language", () => {
  expect(formatMemberCount(1)).toBe("1 member");
  expect(formatMemberCount(3)).toBe("3 members");
  updatePreferences({ language: "de" });
  expect(formatByteSize(1536)).toBe("1,5 KB");
});
