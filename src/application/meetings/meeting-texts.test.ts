/*
 * Checks the words for a meeting's repetition, its times and the notice before it starts. Zones
 * are passed in wherever the text depends on them, so the results are the same on any machine.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { MeetingRecord } from "../../../contract/communities/meeting-records";
import { describeRecurrence, formatMeetingTimeRange, startingSoonNotice } from "./meeting-texts";

const startsAt = Date.parse("2024-03-05T14:00Z");
const endsAt = Date.parse("2024-03-05T15:30Z");

// The 7th is still in the first week and the 28th in the fourth; from the 29th on it is the last.
test.each([
  ["none", "2024-03-05", "Does not repeat"],
  ["weekly", "2024-03-05", "Weekly on Tuesday"],
  ["biweekly", "2024-03-05", "Every other Tuesday"],
  ["monthly", "2024-03-07", "Monthly on the first Thursday"],
  ["monthly", "2024-03-28", "Monthly on the fourth Thursday"],
  ["monthly", "2024-03-29", "Monthly on the last Friday"],
  ["yearly", "2024-03-05", "Every year"],
] as const)("%s from %s", (repeat, date, text) => {
  // In most of the world it is still the day before.
  const startsAt = Date.parse(`${date}T02:00+14:00`);
  // 02:00 in Kiritimati is noon UTC of the day before, so a weekday taken without the zone would
  // be one too early.
  expect(describeRecurrence(repeat, startsAt, "Pacific/Kiritimati")).toBe(text);
});

test("without the zone there is no weekday", () => {
  const texts = (["weekly", "biweekly", "monthly"] as const).map((repeat) =>
    describeRecurrence(repeat, startsAt, "Moon/Crater"),
  );
  expect(texts).toEqual(["Weekly", "Every other week", "Monthly"]);
});

test("times read in the zone of the reader", () => {
  expect(formatMeetingTimeRange(startsAt, endsAt, "UTC")).toBe("Tue 5 Mar, 14:00–15:30");
  // The day is that of the start; the end is already on Wednesday, which the text doesn't say.
  expect(formatMeetingTimeRange(startsAt, endsAt, "Asia/Tokyo")).toBe("Tue 5 Mar, 23:00–00:30");
});

test("those who come hear of a meeting before it starts", () => {
  const person = { id: "anna" };
  // Parsed rather than written out, to show that a repetition this program doesn't know becomes
  // "unknown" instead of making the whole record unreadable.
  const meeting = v.parse(MeetingRecord, {
    id: "m1",
    orgId: "o1",
    title: "Sync",
    room: { id: "r1", name: "lounge" },
    startsAt,
    endsAt,
    timeZone: "UTC",
    organizer: person,
    participants: [{ ...person, response: "pending" }],
    cancelled: false,
    canEdit: false,
    rev: 1,
    repeat: "daily",
  });
  expect(meeting.repeat).toBe("unknown");
  expect(startingSoonNotice(meeting, "UTC")).toEqual({
    title: "Starting soon: Sync",
    body: "Tue 5 Mar, 14:00–15:30 · #lounge",
    conversationId: "r1",
  });
  expect(startingSoonNotice({ ...meeting, room: null }, "UTC")).toMatchObject({
    body: "Tue 5 Mar, 14:00–15:30",
    conversationId: null,
  });
  // Null comes before any time is formatted, so the zone can be left out here.
  expect(startingSoonNotice({ ...meeting, cancelled: true })).toBeNull();
  expect(startingSoonNotice({ ...meeting, myResponse: "declined" })).toBeNull();
});
