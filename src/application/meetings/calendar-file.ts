/** A meeting as a file for the user's own calendar. */
import type { MeetingRecord } from "../../../contract/communities/meeting-records";

type CalendarEvent = Pick<MeetingRecord, "id" | "title" | "description" | "room" | "startsAt" | "endsAt">;

export function exportMeetingIcs(meeting: CalendarEvent, now: number): string {
  const { id, title, description, room, startsAt, endsAt } = meeting;
  const lines = [
    "BEGIN:VCALENDAR",
    "VERSION:2.0",
    "PRODID:-//Vantro//Meetings//EN",
    "BEGIN:VEVENT",
    `UID:${id}@vantro`,
    `DTSTAMP:${calendarTime(now)}`,
    `DTSTART:${calendarTime(startsAt)}`,
    `DTEND:${calendarTime(endsAt)}`,
    `SUMMARY:${calendarText(title)}`,
    ...(description ? [`DESCRIPTION:${calendarText(description)}`] : []),
    `LOCATION:${calendarText(room?.name ? `Vantro voice room #${room.name}` : "Vantro")}`,
    "END:VEVENT",
    "END:VCALENDAR",
  ];
  return lines.map((line) => `${line}\r\n`).join("");
}

/** Like 20240305T140000Z. */
function calendarTime(instant: number): string {
  return new Date(instant).toISOString().replace(/[-:]|\.\d+/g, "");
}

/** Any kind of line break left as it is would begin a new line of the calendar, with whatever stands behind it. */
function calendarText(text: string): string {
  return text.replace(/[\\,;]/g, "\\$&").replace(/\r\n?|\n/g, "\\n");
}

export function meetingFileName(title: string): string {
  const name = title.replace(/[^\p{L}\p{M}\p{N} ._-]/gu, "").trim();
  return `${name || "meeting"}.ics`;
}
