/** A community's meetings in its voice rooms, as the service tells them. */
import * as v from "valibot";
import { enumOrUnknown, orNull, record, shownName, shownWords } from "../reading/record";
import { MINUTE_MS } from "../time/durations";

/** For how long a meeting can have begun when it is saved: who fills in the form for "now" needs a while. */
export const LATEST_START = 5 * MINUTE_MS;

export const MEETING_RESPONSES = ["accepted", "tentative", "declined"] as const;
export type MeetingResponse = (typeof MEETING_RESPONSES)[number];

export const MEETING_REPEATS = ["none", "weekly", "biweekly", "monthly", "yearly"] as const;
export type MeetingRepeat = (typeof MEETING_REPEATS)[number];

const person = { id: v.string(), name: orNull(v.string()) };

export const MeetingRecord = record({
  id: v.string(),
  orgId: v.string(),
  title: shownName,
  description: orNull(shownWords),
  /** Null when it is gone. */
  room: orNull(record({ id: v.string(), name: orNull(v.string()) })),
  startsAt: v.number(),
  endsAt: v.number(),
  /** The name of the zone in which it was planned. */
  timeZone: v.string(),
  organizer: record(person),
  participants: v.array(record({ ...person, response: shownWords })),
  /** Null for somebody who isn't invited. */
  myResponse: orNull(v.string()),
  cancelled: v.boolean(),
  canEdit: v.boolean(),
  /** Which version of the meeting an edit starts from. */
  rev: v.number(),
  repeat: orNull(enumOrUnknown(["weekly", "biweekly", "monthly", "yearly"])),
  /** Where a series began: the last Friday of a month can be its fourth or its fifth. */
  firstStartsAt: v.optional(v.number()),
});
export type MeetingRecord = v.InferOutput<typeof MeetingRecord>;
