/** The channels of the video site that a community follows. */
import * as v from "valibot";
import { integer, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { serviceCache } from "../../application/state/service-cache";

/**
 * Describes the watches of a community as the server sends them, and lists, adds and removes them
 * over the API. The static types are inferred from the schemas that check the replies, so the two
 * can't drift apart. Listing goes through a cache kept by community, while adding and removing
 * only send their request: whoever calls them has to refresh the cache afterwards.
 */
const AlertWatch = record({
  id: v.string(),
  /** As it was pasted. */
  source: v.string(),
  youtubeChannelId: v.string(),
  creator: v.string(),
  /** Where new videos are posted. */
  channelId: v.string(),
  roleId: orNull(v.string()),
  message: orNull(v.string()),
  checkedAt: orNull(v.number()),
  createdAt: v.number(),
  active: v.boolean(),
});
export type AlertWatch = v.InferOutput<typeof AlertWatch>;

const AlertWatches = record({
  watches: v.array(AlertWatch),
  limit: integer,
  /** Said where a watch has no words of its own. */
  defaultMessage: v.string(),
});

function fetchAlertWatches({ api }: ApiOwner, orgId: string) {
  return api.json("GET", path`/v1/orgs/${orgId}/official-bots/alerts/watches`, AlertWatches);
}

export const alertWatches = serviceCache({ load: fetchAlertWatches, follows: "communitiesRev" });

/**
 * What a person chooses. The rest of a watch, such as its id and creator, is known from the
 * server's reply.
 */
export type NewWatch = Pick<AlertWatch, "source" | "channelId" | "roleId" | "message">;

export async function addAlertWatch({ api }: ApiOwner, orgId: string, body: NewWatch): Promise<AlertWatch> {
  const place = path`/v1/orgs/${orgId}/official-bots/alerts/watches`;
  // The reply wraps the new watch in an object, which is checked whole before the watch is taken
  // out of it.
  return (await api.json("POST", place, record({ watch: AlertWatch }), { body })).watch;
}

export async function removeAlertWatch({ api }: ApiOwner, orgId: string, watchId: string): Promise<void> {
  await api.call("DELETE", path`/v1/orgs/${orgId}/official-bots/alerts/watches/${watchId}`);
}
