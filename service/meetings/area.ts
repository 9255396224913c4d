/** Meetings in the voice rooms of communities. */
import type { Area } from "../service";
import { runMeetings } from "./meeting-clock";
import { meetingTable } from "./meeting-records";
import { meetingRoutes } from "./meetings";

export const meetingArea: Area = {
  routes: [meetingRoutes],
  features: ["event-repeat", "meetings"],
  forgetUser(service, userId) {
    const meetings = meetingTable(service);
    for (const { id, participants } of meetings.filter(() => true)) {
      const others = participants.filter((participant) => participant.userId !== userId);
      if (others.length < participants.length) meetings.update(id, { participants: others });
    }
  },
  forgetOrg: (service, orgId) => meetingTable(service).removeWhere((meeting) => meeting.orgId === orgId),
  everySecond: runMeetings,
};
