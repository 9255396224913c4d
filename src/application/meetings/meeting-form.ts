/** The rules of the form in which a meeting is planned. Its date and time are those of the meeting's own zone. */
import { LATEST_START } from "../../../contract/communities/meeting-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import { MINUTE_MS } from "../../../contract/time/durations";
import { zonedTimeToInstant, zonedWallClock } from "../../../contract/time/zoned-time";

const HALF_HOUR = 30 * MINUTE_MS;

/** As the fields of the form hold them. */
export interface MeetingTime {
  /** YYYY-MM-DD */
  date: string;
  /** HH:MM */
  time: string;
}

/** The next full or half hour. */
export function defaultMeetingStart(now: number, timeZone: string): MeetingTime {
  const shown = zonedWallClock(now, timeZone);
  return meetingTimeOf(Math.floor(shown / HALF_HOUR) * HALF_HOUR + HALF_HOUR);
}

export function meetingFormFields(
  startsAt: number,
  endsAt: number,
  timeZone: string,
): MeetingTime & { minutes: number } {
  const minutes = Math.round((endsAt - startsAt) / MINUTE_MS);
  return { ...meetingTimeOf(zonedWallClock(startsAt, timeZone)), minutes };
}

/** Empty for a zone that this machine doesn't know, so that nobody saves a time that only looks right. */
function meetingTimeOf(shown: number): MeetingTime {
  if (Number.isNaN(shown)) return { date: "", time: "" };
  const text = new Date(shown).toISOString();
  return { date: text.slice(0, 10), time: text.slice(11, 16) };
}

export interface MeetingForm extends MeetingTime {
  title: string;
  /** Null until one is chosen. */
  roomId: string | null;
  timeZone: string;
}

/** What keeps the meeting from being saved, in the order of the form. */
export function validateMeetingForm(form: MeetingForm, now: number): string[] {
  const problems: string[] = [];
  if (!isVisibleText(form.title)) problems.push("Give the meeting a title");
  if (!form.roomId) problems.push("Pick a voice room");
  const start = zonedTimeToInstant(form.date, form.time, form.timeZone);
  if (start === null) problems.push("Set the date as YYYY-MM-DD and the time as HH:MM");
  else if (start < now - LATEST_START) problems.push("Pick a time that hasn't passed yet");
  return problems;
}

/** The first step only asks for the room. */
export function meetingStepComplete(
  step: number,
  roomId: string | null,
  problems: readonly string[],
): boolean {
  return step === 0 ? Boolean(roomId) : problems.length === 0;
}
