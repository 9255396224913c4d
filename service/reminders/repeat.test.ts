/*
 * Checks nextTime against a table of recurrences, with the stress on clock changes, short months
 * and zones where the date differs from that in UTC. Each row stands for itself and needs no
 * service.
 */
import { expect, test } from "vitest";
import { nextTime, type Repeat } from "./repeat";

// The anchor is local time in the zone; the last two columns are UTC. The 02:30 that Berlin skips
// on 31 March becomes 01:30Z, which is 03:30 there.
test.each<[Repeat["recurrence"], anchor: string, zone: string, after: string, next: string]>([
  // The clocks go forward on 31 March in Berlin, and back on 27 October.
  ["daily", "2024-03-29 09:00", "Europe/Berlin", "2024-03-30T08:00Z", "2024-03-31T07:00Z"],
  ["daily", "2024-03-29 09:00", "Europe/Berlin", "2024-10-26T07:00Z", "2024-10-27T08:00Z"],
  ["daily", "2024-03-29 02:30", "Europe/Berlin", "2024-03-30T01:30Z", "2024-03-31T01:30Z"],
  ["daily", "2024-10-20 02:30", "Europe/Berlin", "2024-10-27T01:30Z", "2024-10-28T01:30Z"],
  // Late in the evening there, it is the next day in UTC already.
  ["weekdays", "2024-03-04 23:00", "America/New_York", "2024-03-09T04:00Z", "2024-03-12T03:00Z"],
  ["weekly", "2024-03-05 08:00", "UTC", "2024-03-05T08:00Z", "2024-03-12T08:00Z"],
  ["weekly", "2024-03-05 08:00", "UTC", "2024-04-01T00:00Z", "2024-04-02T08:00Z"],
  ["monthly", "2024-01-31 08:00", "UTC", "2024-01-31T08:00Z", "2024-02-29T08:00Z"],
  ["monthly", "2024-01-31 08:00", "UTC", "2024-02-29T08:00Z", "2024-03-31T08:00Z"],
  ["monthly", "2024-06-15 08:00", "UTC", "2024-01-01T08:00Z", "2024-06-15T08:00Z"],
])("%s since %s in %s: after %s comes %s", (recurrence, anchor, timeZone, after, next) => {
  const [anchorDate = "", localTime = ""] = anchor.split(" ");
  // The result must be later than the given moment: weekly from 5 March 08:00, asked at exactly
  // that time, gives 12 March.
  const time = nextTime({ recurrence, localTime, anchorDate }, timeZone, Date.parse(after));
  expect(new Date(time)).toEqual(new Date(next));
});
