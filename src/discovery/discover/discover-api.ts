/** Communities that one can find, look into and join without an invitation. */
import * as v from "valibot";
import { Org } from "../../../contract/communities/community-records";
import { integer, lenient, lowerCaseColour, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { ApplicationRecord } from "../../community/moderation/moderation-api";
import { DISCOVERY_LIMITS } from "../listing-settings";

/** With it, communities have tags, and tell how many of their people are there. */
export const DISCOVER_LISTING_FEATURE = "discovery-listing";

const flag = v.optional(v.boolean(), false);

export const DiscoverCommunity = record({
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
  tags: v.optional(v.array(v.string()), []),
  onlineCount: v.optional(integer, 0),
  /** Vantro's own. */
  official: flag,
});
export type DiscoverCommunity = v.InferOutput<typeof DiscoverCommunity>;

const DiscoverPage = record({ communities: v.array(DiscoverCommunity), nextCursor: orNull(v.number()) });
type DiscoverPage = v.InferOutput<typeof DiscoverPage>;

interface DiscoverQuery {
  words: string;
  tag: string | null;
  /** Where the page begins; null for the first. */
  cursor: number | null;
}

/** An older service has a list without tags. */
export function fetchDiscoverPage(
  { api }: ApiOwner,
  hasTags: boolean,
  { words, tag, cursor }: DiscoverQuery,
): Promise<DiscoverPage> {
  const query = {
    q: shortened(words, DISCOVERY_LIMITS.query),
    tag: hasTags ? shortened(tag ?? "", DISCOVERY_LIMITS.tag) : null,
    cursor,
  };
  return api.json(
    "GET",
    withQuery(hasTags ? "/v1/discover" : "/v1/communities/discover", query),
    DiscoverPage,
  );
}

function shortened(text: string, longest: number): string | null {
  return [...text.trim()].slice(0, longest).join("") || null;
}

/** Tells the service what people look at. Nobody waits for it, and nobody misses it. */
export function recordDiscoverClick({ api }: ApiOwner, orgId: string): void {
  api.call("POST", path`/v1/discover/${orgId}/click`).catch(() => {});
}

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

const ApplyAnswer = record({ application: ApplicationRecord });

/** One answer for each of the community's questions, in their order. */
export async function applyToCommunity(
  { api }: ApiOwner,
  orgId: string,
  answers: readonly string[],
): Promise<ApplicationRecord> {
  const place = path`/v1/communities/${orgId}/apply`;
  return (await api.json("POST", place, ApplyAnswer, { body: { answers } })).application;
}

export async function withdrawApplication({ api }: ApiOwner, applicationId: string): Promise<void> {
  await api.call("DELETE", path`/v1/applications/${applicationId}`);
}
