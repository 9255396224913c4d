/** Communities that one can find, look into and join without an invitation. */

import * as v from "valibot";
import type { ApiOwner } from "../application/api/api";
import { path, withQuery } from "../application/api/path";
import type { Engine } from "../application/engine/engine";
import { Org } from "../application/records/conversations";
import { integer, lenient, lowerCaseColour, orNull, record } from "../application/records/reading";
import { enterCommunity } from "../community/members/entering";
import { ApplicationRecord } from "../community/moderation/moderation-api";

const LONGEST_QUERY = 60;

/**
 * A missing key reads as false, so an answer that leaves the field out still passes. An explicit
 * null does not.
 */
const flag = v.optional(v.boolean(), false);

/**
 * Checks one entry of the list. A missing memberCount becomes 0, but a joinPolicy other than the
 * two listed fails the check.
 */
export const DiscoverEntry = record({
  id: v.string(),
  name: v.string(),
  description: orNull(v.string()),
  memberCount: v.optional(integer, 0),
  photoRev: orNull(v.number()),
  accent: lenient(lowerCaseColour, null),
  bannerRev: orNull(v.number()),
  joinPolicy: v.picklist(["invite", "open"]),
  /** One can ask to be let in. */
  applications: flag,
  joined: flag,
});
/**
 * Shares its name with the schema and is derived from it, so a field added above appears in the
 * type too.
 */
export type DiscoverEntry = v.InferOutput<typeof DiscoverEntry>;

const DiscoverAnswer = record({ communities: v.array(DiscoverEntry), nextCursor: orNull(v.number()) });

/** The first page has the cursor 0. */
export function discoverCommunities(
  { api }: ApiOwner,
  query: string,
  cursor = 0,
): Promise<v.InferOutput<typeof DiscoverAnswer>> {
  // Spreading splits the text by code points, so the cut at 60 can't halve an emoji made of a
  // surrogate pair. " chess " becomes "chess", and blanks alone become null, just as the cursor 0
  // does below.
  const q = [...query.trim()].slice(0, LONGEST_QUERY).join("") || null;
  return api.json(
    "GET",
    withQuery("/v1/communities/discover", { q, cursor: cursor || null }),
    DiscoverAnswer,
  );
}

/**
 * What the preview dialog is built from. A channel without a format counts as "text", and the
 * application is null for a user who has none.
 */
export const CommunityPreview = record({
  community: Org,
  channels: v.array(
    record({
      id: v.string(),
      name: v.string(),
      topic: orNull(v.string()),
      kind: orNull(v.string()),
      voice: flag,
      format: v.optional(v.picklist(["text", "forum"]), "text"),
    }),
  ),
  joined: v.boolean(),
  banned: flag,
  /** The user's own. */
  application: orNull(
    record({
      id: v.string(),
      status: v.picklist(["pending", "approved", "denied", "withdrawn"]),
      createdAt: v.number(),
    }),
  ),
});
export type CommunityPreview = v.InferOutput<typeof CommunityPreview>;

export function previewCommunity({ api }: ApiOwner, orgId: string): Promise<CommunityPreview> {
  return api.json("GET", path`/v1/communities/${orgId}/preview`, CommunityPreview);
}

const JoinAnswer = record({ org: Org });
const ApplyAnswer = record({ application: ApplicationRecord });

/**
 * Resolves only after enterCommunity has finished with the new community, so a caller can go on to
 * open it. If either step fails, the caller gets the rejection.
 */
export async function joinOpenCommunity(engine: Engine, orgId: string): Promise<Org> {
  const { org } = await engine.api.json("POST", path`/v1/communities/${orgId}/join`, JoinAnswer);
  await enterCommunity(engine, org);
  return org;
}

/** One answer for each of the community's questions, in their order. */
export async function applyToCommunity(
  { api }: ApiOwner,
  orgId: string,
  answers: readonly string[],
): Promise<ApplicationRecord> {
  // The answers travel as a bare list without their questions. A skipped one therefore has to keep
  // its place, or the later ones would move to the wrong question.
  const place = path`/v1/communities/${orgId}/apply`;
  return (await api.json("POST", place, ApplyAnswer, { body: { answers } })).application;
}

/**
 * Takes the id of the application, as found in the preview's application record, not that of the
 * community.
 */
export async function withdrawApplication({ api }: ApiOwner, applicationId: string): Promise<void> {
  await api.call("DELETE", path`/v1/applications/${applicationId}`);
}
