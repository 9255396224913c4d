/** Calls those who come to a meeting shortly before it begins, and clears away what is over. */
import { HOUR_MS } from "../../contract/time/durations";
import { mayReach } from "../people/reach";
import { memberIdsOf } from "../rights/access";
import { Standings } from "../rights/standing";
import type { Service } from "../service";
import { invitedTo, isOver, knowsOfInvitation, type MeetingRecord, meetingTable } from "./meeting-records";
import { MeetingView } from "./meeting-view";
import { nextStart } from "./recurrence";

const TOLD_BEFORE = 10 * 60_000;
/** So often one person can call another to meetings, new or moved, wherever they are. */
const CALLS = { times: 3, withinMs: HOUR_MS };

export function runMeetings(service: Service): void {
  const meetings = meetingTable(service);
  const now = service.now();
  const due = meetings.filter(({ untoldStart }) => untoldStart !== null && untoldStart <= now + TOLD_BEFORE);
  for (const meeting of due) {
    const start = meeting.untoldStart ?? now;
    // Otherwise nobody was connected in time to hear of it, or it was only moved by minutes.
    const isNews = start > now && Math.abs(start - (meeting.toldStart ?? 0)) >= TOLD_BEFORE;
    const untoldStart = nextStart(meeting, Math.max(start, now));
    // Only what was told counts: else whoever moves it into the past and back would call everybody again.
    meetings.update(meeting.id, isNews ? { untoldStart, toldStart: start } : { untoldStart });
    if (!isNews) continue;
    const told = [...new Set(expectedAt(service, meeting))].filter(
      (userId) => isShownTo(service, meeting, userId) && mayBeCalled(service, meeting, userId),
    );
    service.realtime.sendToUsers(told, { t: "meeting.soon", meetingId: meeting.id });
  }
  meetings.removeWhere((meeting) => isOver(meeting, service.provenNow()));
}

/** Whoever has said that they come is always called: a new time takes back what they said. */
function mayBeCalled({ limits }: Service, meeting: MeetingRecord, userId: string): boolean {
  const { organizerId, movedBy: callerId = organizerId, participants } = meeting;
  const comes = participants.some((person) => person.userId === userId && person.response === "accepted");
  return comes || userId === callerId || limits.count(`call ${userId} by ${callerId}`, CALLS) === 0;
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
