/*
 * Pins the calendar arithmetic of the status and pause ends, and the moment when a status stops
 * showing. Each call gets its own "now", so the results don't hang on the day of the run.
 */
import { expect, test } from "vitest";
import { activeStatusText, notificationPauseEnd, statusClearTime } from "./own-status";

/**
 * Local time with months counted from 0: (2026, 11, 30) is 30 December.
 */
const at = (...date: [number, number, number, number?, number?]) => new Date(...date).getTime();

test("a status for the week ends on Monday, and on a Sunday the next day", () => {
  const wednesday = at(2026, 11, 30, 15, 20);
  const sunday = at(2027, 0, 3, 23, 59);
  const monday = at(2027, 0, 4);
  expect([wednesday, sunday].map((now) => statusClearTime("week", now))).toEqual([monday, monday]);
  // Monday's first instant already belongs to the new week, so it gets seven days.
  expect(statusClearTime("week", monday)).toBe(at(2027, 0, 11));
  expect(statusClearTime("today", wednesday)).toBe(at(2026, 11, 31));
});

test("a pause until tomorrow ends at nine", () => {
  expect(notificationPauseEnd("tomorrow9", at(2026, 11, 31, 23, 50))).toBe(at(2027, 0, 1, 9));
});

test("a status says nothing once its time is over", () => {
  const status = { statusEmoji: "🌱", statusText: "Repotting", statusExpiresAt: 5 };
  // The end itself is already too late: 5 > 5 is false.
  expect([activeStatusText(status, 4), activeStatusText(status, 5)]).toEqual(["🌱 Repotting", null]);
  expect(activeStatusText({ statusText: "", statusEmoji: "🌱" })).toBe("🌱");
});
