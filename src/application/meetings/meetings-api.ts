/** A community's meetings on the service. */
import * as v from "valibot";
import { MeetingRecord, type MeetingResponse } from "../../../contract/communities/meeting-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../api/api";
import { path } from "../api/path";

/**
 * Planning, changing, cancelling and answering all give back the meeting as it now is, in this one
 * shape.
 */
const MeetingAnswer = record({ meeting: MeetingRecord });
const MeetingsAnswer = record({ meetings: v.array(MeetingRecord) });

/**
 * What the form sends. People and the room go out as ids, while a `MeetingRecord` comes back with
 * objects for them.
 */
export interface MeetingFields {
  roomId: string;
  title: string;
  description: string | null;
  startsAt: number;
  endsAt: number;
  timeZone: string;
  participantIds: readonly string[];
  /** Left out where the service doesn't repeat meetings. */
  repeat?: MeetingRecord["repeat"];
}

/** Those of the coming weeks, cancelled ones included. */
export async function fetchMeetings({ api }: ApiOwner, orgId: string): Promise<MeetingRecord[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/meetings`, MeetingsAnswer)).meetings;
}

/**
 * Rejects when the meeting can't be had; `announceMeeting` turns that into no notice.
 */
export async function fetchMeeting({ api }: ApiOwner, id: string): Promise<MeetingRecord> {
  return (await api.json("GET", path`/v1/meetings/${id}`, MeetingAnswer)).meeting;
}

/** The same request id plans only one. */
export async function createMeeting(
  { api }: ApiOwner,
  orgId: string,
  fields: MeetingFields,
  requestId: string,
): Promise<MeetingRecord> {
  // To try again after a lost answer, the caller has to pass the same id; a fresh one would plan a
  // second meeting.
  const body = { ...fields, requestId };
  return (await api.json("POST", path`/v1/orgs/${orgId}/meetings`, MeetingAnswer, { body })).meeting;
}

/** Refused when somebody else has changed the meeting since. */
export async function updateMeeting(
  { api }: ApiOwner,
  { id, rev }: Pick<MeetingRecord, "id" | "rev">,
  fields: Partial<MeetingFields>,
): Promise<MeetingRecord> {
  // `rev` is the revision that the edit started from, which lets the service notice a change in
  // between. After a successful update the next edit needs the `rev` of the returned record.
  const body = { ...fields, rev };
  return (await api.json("PUT", path`/v1/meetings/${id}`, MeetingAnswer, { body })).meeting;
}

/**
 * The meeting isn't removed: it comes back as a record, and `fetchMeetings` goes on listing it.
 */
export async function cancelMeeting({ api }: ApiOwner, id: string): Promise<MeetingRecord> {
  return (await api.json("POST", path`/v1/meetings/${id}/cancel`, MeetingAnswer, { body: {} })).meeting;
}

/**
 * Sends only the answer and no `rev`, so it isn't tied to a revision as `updateMeeting` is.
 */
export async function respondToMeeting(
  { api }: ApiOwner,
  id: string,
  response: MeetingResponse,
): Promise<MeetingRecord> {
  const body = { response };
  return (await api.json("POST", path`/v1/meetings/${id}/respond`, MeetingAnswer, { body })).meeting;
}
