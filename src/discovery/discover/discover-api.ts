/** Communities that one can find, look into and join without an invitation. */
import * as v from "valibot";
import { ApplicationRecord } from "../../../contract/communities/application-records";
import { CommunityPreview, DiscoverCommunity } from "../../../contract/communities/discovery-records";
import { orNull, record } from "../../../contract/reading/record";
import { cutText } from "../../../contract/text/cutting";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import { DISCOVERY_LIMITS } from "../listing-settings";

/** With it, communities have tags, and tell how many of their people are there. */
export const DISCOVER_LISTING_FEATURE = "discovery-listing";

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
  return cutText(text.trim(), longest) || null;
}

/** Tells the service what people look at. Nobody waits for it, and nobody misses it. */
export function recordDiscoverClick({ api }: ApiOwner, orgId: string): void {
  api.call("POST", path`/v1/discover/${orgId}/click`).catch(() => {});
}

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
