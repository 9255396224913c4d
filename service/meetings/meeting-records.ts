/** Meetings as the service keeps them, until they are over. */
import { mayReach } from "../people/reach";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { nextStart, type Series } from "./recurrence";

export interface MeetingRecord extends Series {
  id: string;
  orgId: string;
  /** The voice room's. */
  roomId: string;
  title: string;
  description: string | null;
  /** The end of the first time. */
  endsAt: number;
  organizerId: string;
  participants: readonly Participant[];
  cancelled: boolean;
  /** Grows with every change, so that nobody overwrites what they haven't seen. */
  rev: number;
  /** The next start that nobody has been told of. */
  untoldStart: number | null;
}

interface Participant {
  userId: string;
  response: MeetingResponse;
  /** By the organizer, where it isn't said. */
  invitedBy?: string;
}

export type MeetingResponse = "pending" | "accepted" | "tentative" | "declined";

export function meetingTable({ store }: Pick<Service, "store">) {
  return store.table<MeetingRecord>("meetings");
}

/** The time that is on or comes next; the last one when none follows. */
export function presentTime(meeting: MeetingRecord, now: number): { startsAt: number; endsAt: number } {
  const length = meeting.endsAt - meeting.startsAt;
  const startsAt = nextStart(meeting, now - length) ?? meeting.startsAt;
  return { startsAt, endsAt: startsAt + length };
}

export function isOver({ repeat, endsAt }: MeetingRecord, now: number): boolean {
  return repeat === null && endsAt <= now;
}

/** Who is invited, without those who have left the community since. */
export function invitedTo(service: Service, { orgId, participants }: MeetingRecord) {
  const { members } = orgTables(service);
  return participants.filter(({ userId }) => members.get(orgMemberId(orgId, userId)));
}

/** Whom the invitation has reached. Whoever wrote it isn't told that somebody has blocked them. */
export function knowsOfInvitation(
  service: Service,
  { organizerId }: MeetingRecord,
  { userId, invitedBy = organizerId }: Participant,
): boolean {
  return mayReach(service, invitedBy, userId);
}
