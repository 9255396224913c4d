/** What the service says of somebody's Embers: it counts, pays and decides; the app shows it. */
import * as v from "valibot";
import {
  enumOrUnknown,
  integer,
  orNull,
  record,
  shownName,
  shownWords,
} from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";

const positive = v.pipe(v.number(), v.gtValue(0));

const PointsQuest = record({
  id: v.string(),
  kind: enumOrUnknown(["daily", "once"]),
  reward: integer,
  progress: integer,
  goal: positive,
  state: enumOrUnknown(["open", "claimed"]),
});
export type PointsQuest = v.InferOutput<typeof PointsQuest>;

const PointsHistoryEntry = record({
  kind: enumOrUnknown(["visit", "streak", "chat", "invite", "quest", "level"]),
  /** Less than nothing where it was spent. */
  amount: integer,
  /** The quest, or the level that was reached. */
  detail: orNull(v.string()),
  at: v.number(),
});
export type PointsHistoryEntry = v.InferOutput<typeof PointsHistoryEntry>;

const Achievement = record({
  id: v.string(),
  name: shownName,
  description: shownWords,
  tier: v.picklist(["bronze", "silver", "gold", "mythic"]),
  goal: positive,
  progress: v.pipe(v.number(), v.minValue(0)),
  earnedAt: orNull(v.number()),
});
export type Achievement = v.InferOutput<typeof Achievement>;

export const PointsRecord = record({
  balance: integer,
  earnedToday: integer,
  /** Ever; spending doesn't lower it. */
  earnedTotal: integer,
  level: v.pipe(integer, v.minValue(1)),
  nextLevelCost: positive,
  streak: integer,
  chatMinutesToday: integer,
  chatPointsToday: integer,
  chatDailyCap: integer,
  /** Not before the account's second day. */
  earning: v.boolean(),
  /** When the day ends, and its quests with it. */
  resetsAt: v.number(),
  quests: v.array(PointsQuest),
  invites: record({
    pending: integer,
    credited: integer,
    creditedThisMonth: integer,
    monthlyLimit: integer,
  }),
  history: v.array(PointsHistoryEntry),
  achievements: v.optional(v.array(Achievement), []),
});
export type PointsRecord = v.InferOutput<typeof PointsRecord>;

const LevelUpResult = record({ level: integer });

export function fetchPoints({ api }: ApiOwner): Promise<PointsRecord> {
  return api.json("GET", "/v2/points", PointsRecord);
}

/** Answers the level that was reached. */
export async function levelUpAccount({ api }: ApiOwner): Promise<number> {
  return (await api.json("POST", "/v2/points/level-up", LevelUpResult)).level;
}
