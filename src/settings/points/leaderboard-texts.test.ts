/*
 * Checks how a score is worded: a 1 drops the plural ending except for Embers, thousands get a
 * separator, and a level puts its word before the number.
 */
import { expect, it } from "vitest";
import { formatMetricValue } from "./leaderboard-texts";
import type { LeaderboardMetric } from "./leaderboards-api";

it.each<[LeaderboardMetric, number, string]>([
  ["level", 12, "Level 12"],
  ["messages", 1, "1 message"],
  ["messages", 2500, "2,500 messages"],
  ["voice", 1, "1 minute"],
  ["invites", 1, "1 invite"],
  ["embers", 1, "1 Embers"],
])("says a score of %s: %s", (metric, value, text) => {
  expect(formatMetricValue(metric, value)).toBe(text);
});
