/** Keeping people out of a community for a while or for good, letting them in, and the log of who changed what. */
import * as v from "valibot";
import { ApplicationRecord } from "../../../contract/communities/application-records";
import { OrgActivityEntry } from "../../../contract/communities/community-records";
import { integer, orNull, record, shownName, shownWords } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";

const AUDIT_PAGE = 50;

export const BanRecord = record({
  userId: v.string(),
  displayName: shownName,
  username: shownName,
  reason: orNull(shownWords),
  bannedAt: v.number(),
  bannedBy: orNull(v.string()),
  bannedByName: orNull(v.string()),
});
export type BanRecord = v.InferOutput<typeof BanRecord>;

const BansAnswer = record({ bans: v.array(BanRecord) });
const VoiceBansAnswer = record({ voiceBans: v.array(BanRecord) });
const TimeoutAnswer = record({ timeoutUntil: orNull(v.number()) });

export async function fetchBans({ api }: ApiOwner, orgId: string): Promise<BanRecord[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/bans`, BansAnswer)).bans;
}

export async function banMember(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  reason: string,
): Promise<void> {
  const body = { userId, reason: reason.trim() || null };
  await api.call("POST", path`/v1/orgs/${orgId}/bans`, { body });
}

export async function liftBan({ api }: ApiOwner, orgId: string, userId: string): Promise<void> {
  await api.call("DELETE", path`/v1/orgs/${orgId}/bans/${userId}`);
}

export async function fetchVoiceBans({ api }: ApiOwner, orgId: string): Promise<BanRecord[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/voice-bans`, VoiceBansAnswer)).voiceBans;
}

export async function addVoiceBan(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  reason: string,
): Promise<BanRecord[]> {
  const body = { userId, reason: reason.trim() || null };
  return (await api.json("POST", path`/v1/orgs/${orgId}/voice-bans`, VoiceBansAnswer, { body })).voiceBans;
}

export async function liftVoiceBan({ api }: ApiOwner, orgId: string, userId: string): Promise<BanRecord[]> {
  return (await api.json("DELETE", path`/v1/orgs/${orgId}/voice-bans/${userId}`, VoiceBansAnswer)).voiceBans;
}

/** Until then the member reads, but says nothing. Null ends it. */
export async function timeoutMember(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  until: number | null,
  reason = "",
): Promise<number | null> {
  const body = { until, reason: reason.trim() || null };
  const place = path`/v1/orgs/${orgId}/members/${userId}/timeout`;
  return (await api.json("PUT", place, TimeoutAnswer, { body })).timeoutUntil;
}

const ApplicationAnswer = record({ application: ApplicationRecord });
const ApplicationsAnswer = record({
  applications: v.array(ApplicationRecord),
  /** How many wait, whichever were asked for. */
  pending: v.optional(integer, 0),
});

export function fetchApplications(
  { api }: ApiOwner,
  orgId: string,
  status: "pending" | "closed",
): Promise<v.InferOutput<typeof ApplicationsAnswer>> {
  return api.json("GET", path`/v1/orgs/${orgId}/applications?status=${status}`, ApplicationsAnswer);
}

export async function handleApplication(
  { api }: ApiOwner,
  applicationId: string,
  status: "approved" | "denied",
  note: string,
): Promise<ApplicationRecord> {
  const body = { status, ...(note.trim() && { note: note.trim() }) };
  const place = path`/v1/applications/${applicationId}`;
  return (await api.json("PATCH", place, ApplicationAnswer, { body })).application;
}

/** Null ends joining by application. */
export async function saveJoinQuestions(
  engine: Engine,
  orgId: string,
  questions: readonly string[] | null,
  baseRev?: string,
): Promise<void> {
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/application`, { body: { questions, baseRev } });
  await refreshCommunities(engine);
}

const AuditPage = record({ entries: v.array(OrgActivityEntry), nextBefore: orNull(v.number()) });
type AuditPage = v.InferOutput<typeof AuditPage>;

interface AuditQuery {
  /** The page before's `nextBefore`. */
  before?: number | null;
  /** A kind of change, such as "role". */
  action?: string | null;
  actorId?: string | null;
}

export function fetchAuditLog({ api }: ApiOwner, orgId: string, query: AuditQuery): Promise<AuditPage> {
  return api.json(
    "GET",
    withQuery(path`/v1/orgs/${orgId}/audit`, { limit: AUDIT_PAGE, ...query }),
    AuditPage,
  );
}

/** In every voice channel of the community, until it is lifted. */
export async function setVoiceMemberMuted(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  muted: boolean,
): Promise<void> {
  await api.call("PUT", path`/v1/orgs/${orgId}/voice/members/${userId}/mute`, { body: { muted } });
}

export async function disconnectVoiceMember({ api }: ApiOwner, orgId: string, userId: string): Promise<void> {
  await api.call("POST", path`/v1/orgs/${orgId}/voice/members/${userId}/disconnect`);
}
