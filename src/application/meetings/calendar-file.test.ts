/*
 * Compares exported calendars and file names as exact strings, since other programs read the
 * format line by line. The instants are fixed and written in UTC, so the zone of the machine
 * doesn't matter.
 */
import { expect, test } from "vitest";
import { exportMeetingIcs, meetingFileName } from "./calendar-file";

/**
 * The description has all three kinds of line break; the text after the lone \r would end the
 * event early if it began a line.
 */
const meeting = {
  id: "m1",
  title: "Plans; cakes, and\\or tea",
  description: "One\r\nTwo\rEND:VEVENT\nFour",
  room: { id: "r1", name: "lounge" },
  startsAt: Date.parse("2024-03-05T14:00Z"),
  endsAt: Date.parse("2024-03-05T15:30Z"),
};

test("a text stays in its own line of the calendar", () => {
  // The last, empty entry stands for the line break that also closes the final line.
  expect(exportMeetingIcs(meeting, Date.parse("2024-03-01T08:15:30.123Z"))).toBe(
    [
      "BEGIN:VCALENDAR",
      "VERSION:2.0",
      "PRODID:-//Vantro//Meetings//EN",
      "BEGIN:VEVENT",
      "UID:m1@vantro",
      "DTSTAMP:20240301T081530Z",
      "DTSTART:20240305T140000Z",
      "DTEND:20240305T153000Z",
      "SUMMARY:Plans\\; cakes\\, and\\\\or tea",
      "DESCRIPTION:One\\nTwo\\nEND:VEVENT\\nFour",
      "LOCATION:Vantro voice room #lounge",
      "END:VEVENT",
      "END:VCALENDAR",
      "",
    ].join("\r\n"),
  );
});

test("a meeting without notes and room says neither", () => {
  const lines = exportMeetingIcs({ ...meeting, description: null, room: null }, 0).split("\r\n");
  expect(lines).toContain("LOCATION:Vantro");
  expect(lines.some((line) => line.startsWith("DESCRIPTION"))).toBe(false);
});

// Vowel signs of Hindi are marks, not letters, and have to be kept too. The last title loses all
// but a space, which is trimmed away, so the fallback name steps in.
test.each([
  ["Plans: 5/3 (v1.0)", "Plans 53 v1.0.ics"],
  ["Über हिन्दी", "Über हिन्दी.ics"],
  ["🎉 !?", "meeting.ics"],
])("%s is saved as %s", (title, name) => {
  expect(meetingFileName(title)).toBe(name);
});
