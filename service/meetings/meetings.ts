/** Planning meetings in a community's voice rooms, and answering to them. */
import * as v from "valibot";
import { LATEST_START, MEETING_REPEATS, MEETING_RESPONSES } from "../../contract/communities/meeting-records";
import { DAY_MS } from "../../contract/time/durations";
import { zonedWallClock } from "../../contract/time/zoned-time";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { moment } from "../moment";
import { visibleName } from "../names";
import { idOfRequest, requestId } from "../request-ids";
import { log } from "../rights/activity-log";
import { checkTakesPartIn } from "../rights/holds";
import { memberIdsOfOrg } from "../rights/org-members";
import type { ConversationRecord } from "../rights/records";
import { type Standing, Standings, standingIn } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { invitedTo, isOver, type MeetingRecord, meetingTable, presentTime } from "./meeting-records";
import { MeetingView, mayEnter } from "./meeting-view";
import { nextStart } from "./recurrence";

/** How far ahead the list looks. */
const LISTED_AHEAD = 30 * DAY_MS;
/**
 * Counted before repeated ids are dropped.
 */
const MOST_INVITED = 200;

/**
 * Shared by planning, where each field is required, and changing, where each may be left out. A
 * description of nothing but spaces becomes null. A time zone is tried out on a moment: for an
 * unknown one such as "Moon/Crater" the result is NaN and the body is refused.
 */
const fields = {
  roomId: v.string(),
  title: v.pipe(visibleName, v.maxLength(120)),
  description: v.nullable(
    v.pipe(
      v.string(),
      v.trim(),
      v.maxLength(2000),
      v.transform((text) => text || null),
    ),
  ),
  startsAt: moment,
  endsAt: moment,
  timeZone: v.pipe(
    v.string(),
    v.maxLength(64),
    v.check((zone) => !Number.isNaN(zonedWallClock(0, zone))),
  ),
  participantIds: v.pipe(v.array(v.string()), v.maxLength(MOST_INVITED)),
};
/**
 * Both "none" and null come out as null, so that a stored meeting has one way to say that it
 * doesn't repeat, and comparing two of these values is enough to see a change.
 */
const repeat = v.nullable(
  v.pipe(
    v.picklist(MEETING_REPEATS),
    v.transform((choice) => (choice === "none" ? null : choice)),
  ),
);

const newMeetingBody = v.object({
  ...fields,
  repeat: v.optional(repeat, null),
  requestId: v.optional(requestId),
});
/**
 * Here repeat has no default: left out, it keeps the series as it is, while null ends it. Fields
 * that are missing stay missing, which lets changedMeeting lay them over the old ones.
 */
const changesBody = v.object({ ...v.partial(v.object({ ...fields, repeat })).entries, rev: v.number() });
const responseBody = v.object({ response: v.picklist(MEETING_RESPONSES) });

/**
 * Routes for one meeting begin with open or openToChange, which settle who may see or edit it.
 * Planning, changing and cancelling end in keep, which logs, stores and tells the members;
 * answering has a shorter way of its own.
 */
export function meetingRoutes(service: Service): Routes {
  const meetings = meetingTable(service);

  /** To those who can't go there, a meeting doesn't exist. */
  const open = (call: Call) => {
    const { user } = signedInUser(service, call);
    const meeting = meetings.get(call.param("id"));
    const standing = meeting && new Standings(service, user.id).in(meeting.orgId);
    const view = standing && new MeetingView(service, standing);
    // Unknown, hidden and past meetings all end in the same 404, so the answer doesn't give away
    // which it was.
    if (!meeting || !standing || !view?.shows(meeting) || isOver(meeting, service.now())) {
      throw notForYou();
    }
    return { meeting, standing, view };
  };
  // Visibility is settled first: whoever can't see the meeting gets the 404 of open and never
  // learns from a 403 that it exists.
  const openToChange = (call: Call) => {
    const opened = open(call);
    if (!opened.view.canEdit(opened.meeting)) {
      const message = "Only who planned a meeting, or looks after its room, can change it.";
      throw new ApiFailure(403, "forbidden", message);
    }
    checkTakesPartIn(service, opened.standing);
    return opened;
  };

  return {
    "GET /v1/orgs/:org/meetings": (call) => {
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const view = new MeetingView(service, standing);
      const now = service.now();
      // Goes by the present time of a series and not by the stored one, which is its first: a
      // weekly meeting planned months ago is listed with its next turn. One that is running isn't
      // over and stays in the list.
      const coming = meetings.listBy("orgId", standing.org.id).filter((meeting) => {
        const { startsAt } = presentTime(meeting, now);
        return !isOver(meeting, now) && startsAt < now + LISTED_AHEAD && view.shows(meeting);
      });
      return { meetings: coming.map((meeting) => view.describe(meeting)) };
    },

    "GET /v1/meetings/:id": (call) => {
      const { meeting, view } = open(call);
      return { meeting: view.describe(meeting) };
    },

    "POST /v1/orgs/:org/meetings": async (call) => {
      // The request id is split off because plan spreads the rest into the stored record.
      const { requestId: given, ...wanted } = await call.json(newMeetingBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      // The same person repeating a request in the same community arrives at the same id, so the
      // second attempt finds the first meeting and neither plans nor logs another.
      const id = idOfRequest("mtg", user.id, given, standing.org.id);
      // The answer to the first attempt may have been lost.
      const meeting = meetings.get(id) ?? plan(service, standing, id, wanted);
      const view = new MeetingView(service, standing);
      // Matters for a repeated attempt, where the meeting found may have been hidden from its
      // planner since.
      if (!view.shows(meeting)) throw notForYou();
      return { meeting: view.describe(meeting) };
    },

    "PUT /v1/meetings/:id": async (call) => {
      // The body is awaited before the meeting is read. From there to the storing nothing waits,
      // so no other request can come between the check of the revision and the write.
      const { rev, ...changes } = await call.json(changesBody);
      const { meeting, standing, view } = openToChange(call);
      // If two people edit revision 3, the first to save makes it 4 and the second is refused,
      // instead of undoing the other's change unseen.
      if (rev !== meeting.rev) {
        throw new ApiFailure(409, "stale_meeting", "Somebody has changed this meeting in the meantime.");
      }
      if (meeting.cancelled) throw new ApiFailure(409, "cancelled", "This meeting has been called off.");
      const changed = changedMeeting(service, standing, meeting, changes);
      return { meeting: view.describe(keep(service, standing, "meeting.update", changed)) };
    },

    "POST /v1/meetings/:id/cancel": (call) => {
      const { meeting, standing, view } = openToChange(call);
      // Cancelling twice gives the same answer without a second log entry.
      if (meeting.cancelled) return { meeting: view.describe(meeting) };
      // Without the present time, a series that no longer repeats would fall back to its first
      // date and be over at once. With untoldStart at null no start is left to announce.
      const cancelled = {
        ...meeting,
        // Of a series, the time stays that would have been next.
        ...presentTime(meeting, service.now()),
        repeat: null,
        cancelled: true,
        untoldStart: null,
        rev: meeting.rev + 1,
      };
      return { meeting: view.describe(keep(service, standing, "meeting.cancel", cancelled)) };
    },

    "POST /v1/meetings/:id/respond": async (call) => {
      const { response } = await call.json(responseBody);
      const { meeting, standing, view } = open(call);
      const { userId } = standing;
      // Somebody may see a meeting in an open room without being invited to it, so this is a 403
      // and not a 404.
      if (view.responseTo(meeting) === null) {
        throw new ApiFailure(403, "not_invited", "You aren't invited to this meeting.");
      }
      const participants = meeting.participants.map((participant) =>
        participant.userId === userId ? { ...participant, response } : participant,
      );
      // An answer changes nothing that an edit could overwrite.
      const answered = meetings.update(meeting.id, { participants });
      // The answer doesn't go through keep, so it leaves no log entry, but open pages still have
      // to hear of it.
      tellOfMeetings(service, meeting.orgId);
      return { meeting: view.describe(answered) };
    },
  };
}

function notForYou(): ApiFailure {
  return new ApiFailure(404, "not_found", "That meeting is over, or isn't for you.");
}

type NewMeeting = Omit<v.InferOutput<typeof newMeetingBody>, "requestId">;
type Changes = Partial<NewMeeting>;

/**
 * All checks come before keep, so a refused plan leaves nothing behind. An id given twice becomes
 * one participant, and the first start counts as not announced yet.
 */
function plan(service: Service, standing: Standing, id: string, wanted: NewMeeting): MeetingRecord {
  const { org, userId, role } = standing;
  const { participantIds, ...given } = wanted;
  if (role === "GUEST") throw new ApiFailure(403, "forbidden", "Guests can't plan meetings.");
  checkTakesPartIn(service, standing);
  checkTimes(service, given);
  const room = roomFor(service, standing, given.roomId);
  checkGuests(service, room, participantIds);
  return keep(service, standing, "meeting.create", {
    ...given,
    id,
    orgId: org.id,
    organizerId: userId,
    participants: [...new Set(participantIds)].map((id) => notAnswered(id, userId)),
    cancelled: false,
    rev: 1,
    untoldStart: given.startsAt,
  });
}

/**
 * Only works out the new record; the caller stores it. Times in the changes refer to the turn that
 * is present now, as the client was shown it, while the record holds the first turn of a series.
 * Most of the steps translate between the two.
 */
function changedMeeting(
  service: Service,
  standing: Standing,
  meeting: MeetingRecord,
  { participantIds, ...given }: Changes,
): MeetingRecord {
  const present = presentTime(meeting, service.now());
  const next = { ...meeting, ...present, ...given };
  // Only the start counts. A meeting that just ends later keeps its answers.
  const isMoved = next.startsAt !== present.startsAt;
  // A meeting that is already running can still be renamed or made longer, which checkTimes would
  // refuse once the start lies too far back.
  if (isMoved) checkTimes(service, next);
  else checkLength(next);

  const invited = invitedTo(service, meeting);
  const invitedIds = participantIds ?? invited.map(({ userId }) => userId);
  const isElsewhere = next.roomId !== meeting.roomId;
  // Guests who were invited before are checked again only if the room changes. Otherwise a new
  // title could fail because one of them has lost access since.
  const isNew = (id: string) => isElsewhere || !invited.some(({ userId }) => userId === id);
  checkGuests(service, roomFor(service, standing, next.roomId), invitedIds.filter(isNew));
  const participants = [...new Set(invitedIds)].map((id) => {
    const known = invited.find(({ userId }) => userId === id) ?? notAnswered(id, standing.userId);
    // Who could come at the old time has said nothing about the new one.
    return isMoved ? { ...known, response: "pending" as const } : known;
  });

  // A series that goes on as it was keeps its first time, which tells the fourth week of a month from the last.
  const goesOn = !isMoved && next.repeat === meeting.repeat && next.timeZone === meeting.timeZone;
  const startsAt = goesOn ? meeting.startsAt : next.startsAt;
  // Carries the new length over to the stored start. If the first turn was on 29 January at 12:00
  // and February's now ends at 12:45, the record ends on 29 January at 12:45.
  const endsAt = startsAt + next.endsAt - next.startsAt;
  // untoldStart is the next start to be announced, so null or a later one means that the present
  // turn has been announced already.
  const isTold = meeting.untoldStart === null || meeting.untoldStart > present.startsAt;
  const changed = { ...next, startsAt, endsAt, participants, rev: meeting.rev + 1 };
  // An announced turn that stays in place isn't announced again: the next one is up, or none if
  // the meeting doesn't repeat. After a move the new start is announced, even if the old one was
  // before.
  const untoldStart = isTold && !isMoved ? nextStart(changed, present.startsAt) : next.startsAt;
  return { ...changed, untoldStart };
}

function notAnswered(userId: string, invitedBy: string): MeetingRecord["participants"][number] {
  return { userId, response: "pending", invitedBy };
}

type Times = Pick<MeetingRecord, "startsAt" | "endsAt">;

function checkTimes(service: Service, times: Times): void {
  checkLength(times);
  // Leaves some room for a start that has just passed; eight minutes ago is too late already.
  if (times.startsAt < service.now() - LATEST_START) {
    throw new ApiFailure(400, "invalid_request", "Pick a time that hasn't passed yet.");
  }
}

function checkLength({ startsAt, endsAt }: Times): void {
  // A full day is allowed, a length of zero isn't.
  if (endsAt <= startsAt || endsAt > startsAt + DAY_MS) {
    throw new ApiFailure(400, "invalid_request", "A meeting takes up to a day.");
  }
}

/** A voice room in which this person may plan something. */
function roomFor(service: Service, { org, userId }: Standing, roomId: string): ConversationRecord {
  const room = placeTables(service).conversations.get(roomId);
  // An unknown id gives no room, whose missing orgId differs from the community's, so it fails at
  // the first comparison. All causes share one message, which doesn't tell whether a hidden room
  // exists.
  if (room?.orgId !== org.id || !room.channel?.voice || room.archived || !mayEnter(service, room, userId)) {
    throw new ApiFailure(400, "no_room", "You can't join that voice room. Pick another one.");
  }
  return room;
}

/**
 * Gathers everybody who can't enter into one message, so that the planner can correct the list in
 * one go.
 */
function checkGuests(service: Service, room: ConversationRecord, userIds: readonly string[]): void {
  const excluded = userIds.filter((userId) => !mayEnter(service, room, userId));
  if (excluded.length === 0) return;
  const names = excluded.map((userId) => service.users.get(userId)?.displayName ?? "Somebody you invited");
  throw new ApiFailure(400, "cannot_open_room", `${names.join(", ")} can't open the room #${room.name}.`);
}

function keep(
  service: Service,
  { org, userId }: Standing,
  action: string,
  meeting: MeetingRecord,
): MeetingRecord {
  // The log entry and the record are written as one, so neither is there without the other.
  const kept = service.store.together(() => {
    const { id: meetingId, roomId: target, title: detail } = meeting;
    log(service, org.id, userId, { action, target, detail, meetingId });
    return meetingTable(service).put(meeting);
  });
  // Told only after the storing, so that a page which asks at once gets the new state.
  tellOfMeetings(service, org.id);
  return kept;
}

/**
 * The event goes to all members, also to those who can't see the meeting, and therefore names
 * none. What each may see is decided when the page asks for its list.
 */
function tellOfMeetings(service: Service, orgId: string): void {
  service.realtime.sendToUsers(memberIdsOfOrg(service, orgId), { t: "meeting.updated" });
}
