/** The rules of a community, as members read them. */
import * as v from "valibot";
import { lenientAbsent, orNull, record, shownName, shownWords } from "../reading/record";

export const COMMUNITY_RULES_LIMITS = { rules: 25, title: 100, description: 1000 } as const;

const CommunityRule = record({ id: v.string(), title: shownName, description: orNull(shownWords) });
export type CommunityRule = v.InferOutput<typeof CommunityRule>;

export const CommunityRules = record({
  /** Where they stand. */
  channelId: orNull(v.string()),
  required: v.optional(v.boolean(), false),
  rules: v.optional(v.array(CommunityRule), []),
  /** Sent back when they are saved: the service refuses those that were made from earlier ones. */
  rev: lenientAbsent(v.string()),
  updatedAt: orNull(v.number()),
  /** When the user agreed. */
  agreedAt: orNull(v.number()),
  mustAgree: v.optional(v.boolean(), false),
});
export type CommunityRules = v.InferOutput<typeof CommunityRules>;
