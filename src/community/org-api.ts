/** Starting, changing, leaving and ending communities. */
import * as v from "valibot";
import { Org, OrgLink } from "../../contract/communities/community-records";
import { integer, lenientAbsent, orNull, record, shownName } from "../../contract/reading/record";
import type { ApiOwner } from "../application/api/api";
import { path } from "../application/api/path";
import { forgetCommunity, refreshCommunities } from "../application/engine/connection/places";
import type { Engine } from "../application/engine/engine";
import { cleanBody } from "../media/metadata/clean-body";
import { enterCommunity } from "./members/entering";
import { OrgDetail } from "./org-records";

/** The service refuses longer lists. */
export const LEAVE_MANY_MAX = 100;

const OrgAnswer = record({ org: Org });

export function fetchOrgDetail({ api }: ApiOwner, orgId: string): Promise<OrgDetail> {
  return api.json("GET", path`/v1/orgs/${orgId}`, OrgDetail);
}

/**
 * The fields of a community that updateOrg may change. Photo, banner and owner are not among them,
 * as each has a request of its own.
 */
export type OrgChanges = Partial<
  Pick<Org, "name" | "description" | "tag" | "accent" | "kind" | "visibility" | "joinPolicy" | "rules">
>;

/**
 * Reads no answer; the new values reach the screens through the refresh that follows.
 */
export async function updateOrg(engine: Engine, orgId: string, changes: OrgChanges): Promise<void> {
  await engine.api.call("PATCH", path`/v1/orgs/${orgId}`, { body: changes });
  await refreshCommunities(engine);
}

export async function setOrgPhoto(engine: Engine, orgId: string, bytes: Uint8Array): Promise<void> {
  // The bytes pass through cleanBody before the request is made, so a picture it fails on is never
  // sent and the old photo stays.
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/photo`, await cleanBody(bytes));
  await refreshCommunities(engine);
}

export async function removeOrgPhoto(engine: Engine, orgId: string): Promise<void> {
  await engine.api.call("DELETE", path`/v1/orgs/${orgId}/photo`);
  await refreshCommunities(engine);
}

export async function setOrgBanner(engine: Engine, orgId: string, bytes: Uint8Array): Promise<void> {
  // Prepared by cleanBody like the photo, and refreshed only after the upload has succeeded.
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/banner`, await cleanBody(bytes));
  await refreshCommunities(engine);
}

export async function removeOrgBanner(engine: Engine, orgId: string): Promise<void> {
  await engine.api.call("DELETE", path`/v1/orgs/${orgId}/banner`);
  await refreshCommunities(engine);
}

export async function transferOwnership(
  engine: Engine,
  orgId: string,
  userId: string,
  confirmName: string,
): Promise<void> {
  // The typed name travels with the new owner's id. The refresh afterwards is needed because the
  // user's own standing in the community changes too.
  await engine.api.call("POST", path`/v1/orgs/${orgId}/ownership`, { body: { userId, confirmName } });
  await refreshCommunities(engine);
}

/**
 * Sorts the ids that were sent by what became of them, so one request can succeed for some and not
 * for others.
 */
const LeaveResult = record({
  left: v.array(v.string()),
  /** The user's own stay. */
  skippedOwned: v.array(v.string()),
  notMember: v.array(v.string()),
});
export type LeaveResult = v.InferOutput<typeof LeaveResult>;

export async function leaveCommunities(engine: Engine, orgIds: readonly string[]): Promise<LeaveResult> {
  // Repeats are removed before the cut, so they take no places: 120 ids with 30 repeats leave 90,
  // and all are sent. Of 130 different ids the last 30 are not sent, so a caller with more has to
  // ask again.
  const body = { orgIds: [...new Set(orgIds)].slice(0, LEAVE_MANY_MAX) };
  const result = await engine.api.json("POST", "/v2/orgs/leave", LeaveResult, { body });
  // Only what was really left is forgotten. Communities the user owns stay in place, though they
  // were asked for.
  for (const orgId of result.left) forgetCommunity(engine, orgId);
  return result;
}

export interface NewOrg {
  name: string;
  description: string;
  kind: "team" | "community";
  /** What it starts with: a shared template, or else one of the service's own. */
  templateCode?: string;
  /**
   * Ignored when templateCode is set.
   */
  template?: string;
  visibility?: Org["visibility"];
  joinPolicy?: Org["joinPolicy"];
}

/** `requestId` stays the same while one community is being tried for. */
export async function createOrg(engine: Engine, form: NewOrg, requestId: string): Promise<Org> {
  // Name and description are trimmed, and a blank description becomes null. The kind is sent only
  // for a community, so a team goes out without one. Of the two templates at most one is sent, the
  // shared code first.
  const { name, description, kind, templateCode, template, visibility, joinPolicy } = form;
  const body = {
    name: name.trim(),
    description: description.trim() || null,
    requestId,
    ...(kind === "community" && { kind }),
    ...(templateCode ? { templateCode } : template && { template }),
    visibility,
    joinPolicy,
  };
  const { org } = await engine.api.json("POST", "/v1/orgs", OrgAnswer, { body });
  // Counted only after the service has created it, so a failed try leaves no trace in the numbers.
  engine.signals.track(kind === "community" ? "community.created" : "workspace.created");
  // Awaited before returning, so the caller gets the community after it has been entered. If
  // entering fails the caller sees an error although the community exists by then; trying again
  // with the same requestId belongs to the same attempt.
  await enterCommunity(engine, org);
  return org;
}

/**
 * The defaults let an answer that lacks the newer fields still be read: no links, 0 members,
 * onboarding not required, and 5 as the smallest number of members for the invitation link.
 */
export const CommunitySettings = record({
  name: shownName,
  accent: orNull(v.string()),
  background: orNull(v.string()),
  links: v.optional(v.array(OrgLink), []),
  /** Sent back with new ones: the service refuses those that were made from earlier ones. */
  linksRev: lenientAbsent(v.string()),
  /** The end of the community's own invitation link. */
  inviteSlug: orNull(v.string()),
  inviteSlugMinMembers: v.optional(integer, 5),
  memberCount: v.optional(integer, 0),
  onboardingRequired: v.optional(v.boolean(), false),
  onboardingRequiredSince: orNull(v.number()),
  startChannelId: orNull(v.string()),
});
export type CommunitySettings = v.InferOutput<typeof CommunitySettings>;

export function fetchCommunitySettings({ api }: ApiOwner, orgId: string): Promise<CommunitySettings> {
  return api.json("GET", path`/v1/orgs/${orgId}/settings`, CommunitySettings);
}

/**
 * baseRev is added to the type because it belongs to the request and is no setting. The answer
 * brings the linksRev that the next change of links has to build on.
 */
export async function saveCommunitySettings(
  engine: Engine,
  orgId: string,
  changes: Partial<CommunitySettings> & { baseRev?: string },
): Promise<CommunitySettings> {
  const place = path`/v1/orgs/${orgId}/settings`;
  const saved = await engine.api.json("PUT", place, CommunitySettings, { body: changes });
  await refreshCommunities(engine);
  return saved;
}

/**
 * An answer that leaves out the flags reads as finished: onboarding not required, done, and
 * nothing left that must be completed.
 */
const OnboardingFinish = record({
  onboardingRequired: v.optional(v.boolean(), false),
  onboardingDone: v.optional(v.boolean(), true),
  startChannelId: orNull(v.string()),
  mustFinishOnboarding: v.optional(v.boolean(), false),
});
type OnboardingFinish = v.InferOutput<typeof OnboardingFinish>;

export async function finishOnboarding(engine: Engine, orgId: string): Promise<OnboardingFinish> {
  const place = path`/v1/orgs/${orgId}/onboarding/finish`;
  const finished = await engine.api.json("POST", place, OnboardingFinish);
  // Refreshed before returning, so a caller that goes on to startChannelId does so with the
  // communities already read again.
  await refreshCommunities(engine);
  return finished;
}
