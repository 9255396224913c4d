/** Calls those who come to a meeting shortly before it begins, and clears away what is over. */
import { mayReach } from "../people/reach";
import { memberIdsOf } from "../rights/access";
import { Standings } from "../rights/standing";
import type { Service } from "../service";
import { invitedTo, isOver, knowsOfInvitation, type MeetingRecord, meetingTable } from "./meeting-records";
import { MeetingView } from "./meeting-view";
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
    const told = [...new Set(expectedAt(service, meeting))].filter((userId) =>
      isShownTo(service, meeting, userId),
    );
    service.realtime.sendToUsers(told, { t: "meeting.soon", meetingId: meeting.id });
  }
  meetings.removeWhere((meeting) => isOver(meeting, service.now()));
}

/** Somebody may have been shut out of the room since they planned the meeting, or were invited to it. */
function isShownTo(service: Service, meeting: MeetingRecord, userId: string): boolean {
  const standing = new Standings(service, userId).in(meeting.orgId);
  return standing !== null && new MeetingView(service, standing).shows(meeting);
}

/** A meeting to which nobody is invited is for everybody in its room. */
function expectedAt(service: Service, meeting: MeetingRecord): string[] {
  const { participants, organizerId, roomId } = meeting;
  if (participants.length === 0) {
    const others = memberIdsOf(service, roomId).filter((userId) => mayReach(service, organizerId, userId));
    return [organizerId, ...others];
  }
  const coming = invitedTo(service, meeting).filter((participant) => {
    return participant.response !== "declined" && knowsOfInvitation(service, meeting, participant);
  });
  return [organizerId, ...coming.map(({ userId }) => userId)];
}
