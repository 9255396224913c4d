/** The meetings of a community as one of its members sees them. */
import { membershipOf } from "../rights/access";
import type { ConversationRecord } from "../rights/records";
import { type Standing, Standings } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { invitedTo, knowsOfInvitation, type MeetingRecord, presentTime } from "./meeting-records";

export class MeetingView {
  private readonly standings: Standings;

  constructor(
    private readonly service: Service,
    private readonly standing: Standing,
  ) {
    this.standings = new Standings(service, standing.userId);
  }

  /** A meeting says where it is, and rooms are only for those who see them. */
  shows(meeting: MeetingRecord): boolean {
    const room = this.roomOf(meeting);
    if (room) return this.standings.sees(room, membershipOf(this.service, room.id, this.standing.userId));
    return this.canEdit(meeting) || this.responseTo(meeting) !== null;
  }

  canEdit(meeting: MeetingRecord): boolean {
    const room = this.roomOf(meeting);
    const rights = room ? this.standings.at(room) : this.standing.rights;
    return meeting.organizerId === this.standing.userId || rights.has("channels.manage");
  }

  describe(meeting: MeetingRecord) {
    const { id, orgId, title, description, timeZone, cancelled, rev, repeat } = meeting;
    const room = this.roomOf(meeting);
    return {
      id,
      orgId,
      title,
      description,
      room: room ? { id: room.id, name: room.name } : null,
      ...presentTime(meeting, this.service.now()),
      timeZone,
      organizer: this.nameOf(meeting.organizerId),
      participants: invitedTo(this.service, meeting).flatMap(({ userId, response }) => {
        const isUnheard = userId === this.standing.userId && this.responseTo(meeting) === null;
        return isUnheard ? [] : { ...this.nameOf(userId), response };
      }),
      myResponse: this.responseTo(meeting),
      cancelled,
      canEdit: this.canEdit(meeting),
      rev,
      repeat,
      firstStartsAt: meeting.startsAt,
    };
  }

  /** Null for who isn't invited, as far as they know. */
  responseTo(meeting: MeetingRecord) {
    const own = meeting.participants.find(({ userId }) => userId === this.standing.userId);
    return own && knowsOfInvitation(this.service, meeting, own) ? own.response : null;
  }

  private roomOf({ roomId }: MeetingRecord): ConversationRecord | undefined {
    return placeTables(this.service).conversations.get(roomId);
  }

  private nameOf(id: string) {
    return { id, name: this.service.users.get(id)?.displayName ?? null };
  }
}

/** Whether somebody could come to a meeting there. */
export function mayEnter(service: Service, room: ConversationRecord, userId: string): boolean {
  const standings = new Standings(service, userId);
  const isSeen = standings.sees(room, membershipOf(service, room.id, userId));
  return isSeen && standings.at(room).has("voice.connect");
}
