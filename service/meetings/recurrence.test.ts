import { expect, test } from "vitest";
import { nextStart, type Repeat } from "./recurrence";

/** The starts after the first, as they read in UTC. */
function following(repeat: Repeat, first: string, timeZone: string, count = 3): string[] {
  const series = { startsAt: Date.parse(first), timeZone, repeat };
  const starts: string[] = [];
  for (let after = series.startsAt; starts.length < count; ) {
    after = nextStart(series, after) ?? Number.NaN;
    starts.push(new Date(after).toISOString().slice(0, 16));
  }
  return starts;
}

test.each<[Repeat, string, string, string[]]>([
  // 18:30 in Berlin, before and after summer begins and ends there.
  [
    "weekly",
    "2026-03-18T17:30Z",
    "Europe/Berlin",
    ["2026-03-25T17:30", "2026-04-01T16:30", "2026-04-08T16:30"],
  ],
  [
    "biweekly",
    "2026-10-14T16:30Z",
    "Europe/Berlin",
    ["2026-10-28T17:30", "2026-11-11T17:30", "2026-11-25T17:30"],
  ],
  // The clocks leave 02:30 out on the 8th of March.
  [
    "weekly",
    "2026-03-01T07:30Z",
    "America/New_York",
    ["2026-03-08T07:30", "2026-03-15T06:30", "2026-03-22T06:30"],
  ],
  // The second Tuesday there, which still is Monday in UTC.
  [
    "monthly",
    "2026-01-12T20:00Z",
    "Pacific/Auckland",
    ["2026-02-09T20:00", "2026-03-09T20:00", "2026-04-13T21:00"],
  ],
  // The last Friday, whether it is the fourth or the fifth.
  ["monthly", "2026-01-30T12:00Z", "UTC", ["2026-02-27T12:00", "2026-03-27T12:00", "2026-04-24T12:00"]],
  ["yearly", "2028-02-29T12:00Z", "UTC", ["2029-02-28T12:00", "2030-02-28T12:00", "2031-02-28T12:00"]],
])("%s from %s in %s", (repeat, first, timeZone, starts) => {
  expect(following(repeat, first, timeZone)).toEqual(starts);
});

test("a series that began long ago is in its turn still", () => {
  const series = {
    startsAt: Date.parse("2001-01-01T09:00Z"),
    timeZone: "Asia/Kolkata",
    repeat: "biweekly",
  } as const;
  const start = nextStart(series, Date.parse("2026-01-01T00:00Z")) ?? 0;
  expect((start - series.startsAt) % (14 * 24 * 60 * 60_000)).toBe(0);
  expect(new Date(start).toISOString()).toBe("2026-01-12T09:00:00.000Z");
});

test("what doesn't repeat takes place once", () => {
  const once = { startsAt: 1000, timeZone: "UTC", repeat: null };
  expect([nextStart(once, 999), nextStart(once, 1000)]).toEqual([1000, null]);
});
