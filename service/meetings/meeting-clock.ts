/** Calls those who come to a meeting shortly before it begins, and clears away what is over. */
import { memberIdsOf } from "../rights/access";
import type { Service } from "../service";
import { invitedTo, isOver, type MeetingRecord, meetingTable } from "./meeting-records";
import { nextStart } from "./recurrence";

const TOLD_BEFORE = 10 * 60_000;

export function runMeetings(service: Service): void {
  const meetings = meetingTable(service);
  const now = service.now();
  const due = meetings.filter(({ untoldStart }) => untoldStart !== null && untoldStart <= now + TOLD_BEFORE);
  for (const meeting of due) {
    const start = meeting.untoldStart ?? now;
    meetings.update(meeting.id, { untoldStart: nextStart(meeting, Math.max(start, now)) });
    // Nobody was connected in time to hear of it.
    if (start <= now) continue;
    service.realtime.sendToUsers(expectedAt(service, meeting), { t: "meeting.soon", meetingId: meeting.id });
  }
  meetings.removeWhere((meeting) => isOver(meeting, now));
}

/** A meeting to which nobody is invited is for everybody in its room. */
function expectedAt(service: Service, meeting: MeetingRecord): string[] {
  const { participants, organizerId, roomId } = meeting;
  if (participants.length === 0) return [organizerId, ...memberIdsOf(service, roomId)];
  const coming = invitedTo(service, meeting).filter(({ response }) => response !== "declined");
  return [organizerId, ...coming.map(({ userId }) => userId)];
}
