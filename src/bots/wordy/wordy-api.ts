/** The user's game of today in a community. */
import * as v from "valibot";
import { integer, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { serviceCache } from "../../application/state/service-cache";
import { fetchCommunityOfficialBots } from "../official/official-bots-api";

const WordyGame = record({
  day: v.string(),
  /** Counts the days of the game. */
  number: integer,
  rows: v.array(record({ guess: v.string(), marks: v.string() })),
  maxTries: integer,
  finished: v.boolean(),
  solved: v.boolean(),
  /** Where the community speaks of it. */
  channelId: orNull(v.string()),
  stats: record({
    played: integer,
    won: integer,
    streak: integer,
    bestStreak: integer,
    /** Wins by tries, from one try on. */
    distribution: v.array(integer),
  }),
});
export type WordyGame = v.InferOutput<typeof WordyGame>;

export function fetchWordyGame({ api }: ApiOwner, orgId: string): Promise<WordyGame> {
  return api.json("GET", path`/v1/orgs/${orgId}/official-bots/wordy/game`, WordyGame);
}

export function guessWordy({ api }: ApiOwner, orgId: string, guess: string): Promise<WordyGame> {
  const place = path`/v1/orgs/${orgId}/official-bots/wordy/game`;
  return api.json("POST", place, WordyGame, { body: { guess } });
}

const FRESH_MS = 5 * 60_000;

/** Every channel's head asks for it, so it is asked for rarely. Where it can't be had, there is none. */
export const wordyChannels = serviceCache({
  load: async (engine, orgId: string) => {
    const { bots } = await fetchCommunityOfficialBots(engine, orgId).catch(() => ({ bots: [] }));
    // Where nobody plays, the service would refuse to tell of a game.
    if (!bots.some(({ key, enabled }) => key === "wordy" && enabled)) return { channelId: null };
    const game = await fetchWordyGame(engine, orgId).catch(() => null);
    return { channelId: game?.channelId ?? null };
  },
  follows: "communitiesRev",
  freshMs: FRESH_MS,
});
