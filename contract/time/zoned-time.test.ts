/*
 * Checks the way from a wall clock in a zone to its instant and back, also near clock changes, and
 * that impossible input gives null.
 */
import { expect, test } from "vitest";
import { zonedTimeToInstant, zonedWallClock } from "./zoned-time";

test.each([
  ["2024-03-05", "14:00", "Europe/Berlin", "2024-03-05T13:00:00.000Z"],
  ["2024-07-05", "00:15", "Asia/Kathmandu", "2024-07-04T18:30:00.000Z"],
  // The clocks change between the first guess and the moment itself.
  ["2024-03-10", "03:30", "America/New_York", "2024-03-10T07:30:00.000Z"],
  ["2024-10-27", "03:30", "Europe/Berlin", "2024-10-27T02:30:00.000Z"],
  ["2024-02-29", "12:00", "UTC", "2024-02-29T12:00:00.000Z"],
])("%s %s in %s", (date, time, zone, instant) => {
  expect(zonedTimeToInstant(date, time, zone)).toBe(Date.parse(instant));
  // The wall clock is a number as well: what the zone's clock shows, read as if it were UTC.
  expect(zonedWallClock(Date.parse(instant), zone)).toBe(Date.parse(`${date}T${time}Z`));
});

test("a time that the clocks leave out still is some moment", () => {
  // The clocks jump from 02:00 to 03:00 that night, and 06:30 UTC is 01:30 there, before the jump.
  expect(zonedTimeToInstant("2024-03-10", "02:30", "America/New_York")).toBe(Date.parse("2024-03-10T06:30Z"));
});

test.each([
  ["2024-02-30", "12:00", "UTC"],
  ["2024-1-5", "12:00", "UTC"],
  ["2024-01-05", "25:00", "UTC"],
  ["2024-01-05", "12:00", "Moon/Crater"],
])("there is no %s %s in %s", (date, time, zone) => {
  expect(zonedTimeToInstant(date, time, zone)).toBeNull();
});
