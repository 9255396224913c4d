/*
 * Describes a leaderboard as a schema and fetches the board of one metric. The list of metrics is
 * the common source for the type, for the values accepted in an answer and for the tabs of the
 * page. Types are inferred from the schemas and share their names, so the checked shape and the
 * compiled one stay the same.
 */
import * as v from "valibot";
import { AvatarMedia } from "../../../contract/people/people-records";
import { integer, list, record, shownName } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { withQuery } from "../../application/api/path";

/**
 * The order counts: the page builds its tabs from it.
 */
export const LEADERBOARD_METRICS = ["level", "messages", "voice", "embers", "invites"] as const;
export type LeaderboardMetric = (typeof LEADERBOARD_METRICS)[number];

/**
 * Ranks and scores start at 1, so an entry with a score of 0 doesn't fit the schema. The total has
 * its own rule because an empty board has 0 people.
 */
const counted = v.pipe(integer, v.minValue(1));

const LeaderboardEntry = record({
  /** Equal scores share one. */
  rank: counted,
  user: record({
    id: v.string(),
    username: shownName,
    displayName: shownName,
    avatarColor: integer,
    photoRev: v.nullable(v.number()),
    avatarMedia: v.nullable(AvatarMedia),
    decoration: v.nullable(v.string()),
  }),
  value: counted,
});
export type LeaderboardEntry = v.InferOutput<typeof LeaderboardEntry>;

export const Leaderboard = record({
  metric: v.picklist(LEADERBOARD_METRICS),
  period: v.picklist(["week", "all"]),
  scope: v.picklist(["visible_communities", "vantro"]),
  generatedAt: v.number(),
  /** How many people are ranked. */
  total: v.pipe(integer, v.minValue(0)),
  /** The best first. */
  entries: list(LeaderboardEntry, 100),
  /** The user's own place, if they have one. */
  me: v.nullable(LeaderboardEntry),
});
export type Leaderboard = v.InferOutput<typeof Leaderboard>;

export function fetchLeaderboard({ api }: ApiOwner, metric: LeaderboardMetric): Promise<Leaderboard> {
  // The schema goes along with the request, and the metric travels in the query, not in the path.
  return api.json("GET", withQuery("/v2/leaderboards", { metric }), Leaderboard);
}
