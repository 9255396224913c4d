/** A meeting while somebody plans or changes it. Its date and time are those of the meeting's own zone. */
import type { MeetingRecord, MeetingRepeat } from "../../../contract/communities/meeting-records";
import { MINUTE_MS } from "../../../contract/time/durations";
import { zonedTimeToInstant } from "../../../contract/time/zoned-time";
import {
  defaultMeetingStart,
  type MeetingTime,
  meetingFormFields,
} from "../../application/meetings/meeting-form";
import type { MeetingFields } from "../../application/meetings/meetings-api";

export interface MeetingDraft extends MeetingTime {
  title: string;
  notes: string;
  roomId: string | null;
  minutes: number;
  /** "unknown" for one that only a newer version of the app offers. */
  repeat: MeetingRepeat | "unknown";
  invited: readonly Invited[];
}

export interface Invited {
  id: string;
  name: string;
}

export function newMeeting(roomId: string | null, now: number, timeZone: string): MeetingDraft {
  const start = defaultMeetingStart(now, timeZone);
  return { ...start, title: "", notes: "", roomId, minutes: 30, repeat: "none", invited: [] };
}

export function draftOf(meeting: MeetingRecord): MeetingDraft {
  const { title, description, room, startsAt, endsAt, timeZone, repeat, participants } = meeting;
  return {
    ...meetingFormFields(startsAt, endsAt, timeZone),
    title,
    notes: description ?? "",
    roomId: room?.id ?? null,
    repeat: repeat ?? "none",
    invited: participants.map(({ id, name }) => ({ id, name: name ?? "someone" })),
  };
}

/** Null while the date and time are no moment. */
export function startOf(
  { date, time }: MeetingTime,
  timeZone: string,
  meeting?: MeetingRecord,
): number | null {
  const known = meeting && draftOf(meeting);
  // When the clocks are set back, an hour of that day comes twice: the meeting stays in the one that was meant.
  if (meeting && known?.date === date && known.time === time) return meeting.startsAt;
  return zonedTimeToInstant(date, time, timeZone);
}

/** As the service takes it. */
export function fieldsOf(
  draft: MeetingDraft,
  { startsAt, timeZone, withRepeat }: { startsAt: number; timeZone: string; withRepeat: boolean },
): MeetingFields {
  const { title, notes, roomId, minutes, repeat, invited } = draft;
  return {
    roomId: roomId ?? "",
    title: title.trim(),
    description: notes.trim() || null,
    startsAt,
    endsAt: startsAt + minutes * MINUTE_MS,
    timeZone,
    participantIds: invited.map(({ id }) => id),
    ...(withRepeat && repeat !== "unknown" && { repeat: repeat === "none" ? null : repeat }),
  };
}
