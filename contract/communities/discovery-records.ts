/** Communities as people find them who don't know them yet. */
import * as v from "valibot";
import {
  enumOrUnknown,
  integer,
  lenient,
  lenientAbsent,
  lowerCaseColour,
  orNull,
  record,
  shownName,
  shownWords,
} from "../reading/record";
import { Org } from "./community-records";

const flag = v.optional(v.boolean(), false);

export const DiscoverCommunity = record({
  id: v.string(),
  name: shownName,
  description: orNull(shownWords),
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

export const CommunityPreview = record({
  community: Org,
  channels: v.array(
    record({
      id: v.string(),
      name: shownName,
      topic: orNull(shownWords),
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

export const DiscoverySettings = record({
  /** Those who look after it want it to be listed. */
  discoverable: v.boolean(),
  /** Null where the community's own will do. */
  description: orNull(shownWords),
  tags: v.optional(v.array(v.string()), []),
  /** Sent back with new ones: the service refuses those that were made from earlier ones. */
  tagsRev: lenientAbsent(v.string()),
  listed: v.boolean(),
  /** Why it isn't. */
  reason: orNull(
    enumOrUnknown(["private", "turned_off", "too_few_members", "locked", "removed", "name_blocked"]),
  ),
  memberCount: v.optional(integer, 0),
  minMembers: v.optional(integer, 5),
  communityDescription: orNull(v.string()),
});
export type DiscoverySettings = v.InferOutput<typeof DiscoverySettings>;
