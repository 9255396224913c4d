/** The game with one word a day: everybody has the same, and plays it alone. */
import { randomInt } from "node:crypto";
import { DAY_MS } from "../../../contract/time/durations";
import { dayOf } from "../../calendar-day";
import { ApiFailure } from "../../failure";
import type { Service } from "../../service";
import { ANSWERS, isWord } from "./wordy-words";

/**
 * A whole number, as it starts at midnight UTC. It counts days as dayOf does, so the two can be
 * subtracted.
 */
const FIRST_DAY = Date.UTC(2026, 0, 1) / DAY_MS;
export const MOST_TRIES = 6;
/** No word comes back before that many days. */
const REMEMBERED_DAYS = 365;

const RIGHT = "🟩";
const CLOSE = "🟨";
const ABSENT = "⬜";

interface DayRecord {
  /** Days since 1970, in UTC. */
  id: number;
  word: string;
}

/**
 * One player's guesses for one day in one community. The day is part of the id, so a new day
 * starts with an empty game and nothing has to be reset.
 */
interface GameRecord {
  /** The community's, the player's and the day. */
  id: string;
  orgId: string;
  userId: string;
  day: number;
  guesses: readonly string[];
}

interface ScoreRecord {
  /** The community's and the player's. */
  id: string;
  orgId: string;
  userId: string;
  played: number;
  won: number;
  streak: number;
  bestStreak: number;
  /** Wins by tries, from one try on. */
  distribution: readonly number[];
  /** The last day that was won. */
  wonOn: number;
}

/**
 * The index by orgId and day is what resultsOf uses to list one day of a community and to drop the
 * days before it.
 */
export function wordyTables({ store }: Pick<Service, "store">) {
  const games = store.largeTable<GameRecord>("wordy_games");
  const scores = store.largeTable<ScoreRecord>("wordy_scores");
  return {
    days: store.table<DayRecord>("wordy_days"),
    games,
    gamesIn: games.index("orgId", "day"),
    gamesOf: games.index("userId"),
    scores,
    scoresIn: scores.index("orgId"),
    scoresOf: scores.index("userId"),
  };
}

/**
 * The first day itself is number 1 and the day after it number 2, hence the added one.
 */
export function numberOf(day: number): number {
  return day - FIRST_DAY + 1;
}

/** Drawn when somebody first needs it, so that nobody can work it out. */
export function wordOf(service: Service, day: number): string {
  const { days } = wordyTables(service);
  const known = days.get(day);
  if (known) return known.word;
  // Old days go before the used words are gathered, which sets their words free again. For day
  // 1000, day 634 is dropped and day 635 still blocks its word. ANSWERS has to hold more words
  // than the days kept here, or none would be free and randomInt would throw.
  days.removeWhere(({ id }) => id < day - REMEMBERED_DAYS);
  const used = new Set(days.filter(() => true).map(({ word }) => word));
  const free = ANSWERS.filter((word) => !used.has(word));
  // Once put, the word stays the day's word: later calls return at the lookup above, so all
  // communities and players share it.
  return days.put({ id: day, word: free[randomInt(free.length)] ?? "" }).word;
}

/** A letter that the word holds once is marked once. */
export function marksOf(guess: string, word: string): string {
  const letters = [...guess];
  // The word's letters that weren't guessed in their right place. Taking the right ones out first
  // keeps them from being marked a second time as close.
  const left = [...word].filter((letter, at) => letter !== letters[at]);
  return letters
    .map((letter, at) => {
      if (letter === word[at]) return RIGHT;
      const found = left.indexOf(letter);
      if (found === -1) return ABSENT;
      // Each letter can be used up once. For the guess "eerie" and the word "these", the last e is
      // right and t, h, e, s are left; the first e takes the remaining one and is close, and the
      // second e finds none and is absent.
      left.splice(found, 1);
      return CLOSE;
    })
    .join("");
}

function gameOf(service: Service, orgId: string, userId: string): GameRecord {
  const day = dayOf(service.now());
  const id = `${orgId}:${userId}:${day}`;
  // A game that hasn't begun is only made up here, not stored; guess puts it with the first word.
  return wordyTables(service).games.get(id) ?? { id, orgId, userId, day, guesses: [] };
}

function isSolved(service: Service, { day, guesses }: Pick<GameRecord, "day" | "guesses">): boolean {
  // Looking at the last guess is enough, because guess takes no more words after the right one.
  // With no guesses at(-1) is undefined, which equals no word.
  return guesses.at(-1) === wordOf(service, day);
}

function isFinished(service: Service, game: GameRecord): boolean {
  return game.guesses.length >= MOST_TRIES || isSolved(service, game);
}

/**
 * What a player gets to see. The word itself isn't part of it, not even after a lost game: it
 * shows through the marks alone. Asking can draw the day's word, as wordOf does so on first need.
 */
export function describeGame(service: Service, orgId: string, userId: string, channelId: string | null) {
  const game = gameOf(service, orgId, userId);
  const { day, guesses } = game;
  const word = wordOf(service, day);
  return {
    day: new Date(day * DAY_MS).toISOString().slice(0, 10),
    number: numberOf(day),
    rows: guesses.map((guess) => ({ guess, marks: marksOf(guess, word) })),
    maxTries: MOST_TRIES,
    finished: isFinished(service, game),
    solved: isSolved(service, game),
    channelId,
    stats: describeScore(scoreOf(service, orgId, userId), day),
  };
}

function scoreOf(service: Service, orgId: string, userId: string): ScoreRecord {
  const id = `${orgId}:${userId}`;
  const none = { played: 0, won: 0, streak: 0, bestStreak: 0, wonOn: 0 };
  const distribution = Array.from({ length: MOST_TRIES }, () => 0);
  return wordyTables(service).scores.get(id) ?? { id, orgId, userId, ...none, distribution };
}

/** A day that was missed or lost ends the streak. */
function describeScore({ played, won, streak, bestStreak, distribution, wonOn }: ScoreRecord, day: number) {
  // A win yesterday still counts, since today's game may be yet to come; with the last win two
  // days ago the streak reads 0. The stored streak isn't touched, so no job has to reset it at
  // midnight.
  return { played, won, streak: wonOn >= day - 1 ? streak : 0, bestStreak, distribution };
}

/**
 * Expects lowercase text, as it is compared letter by letter with the word. Both refusals come
 * before anything is stored, so neither uses a try.
 */
export function guess(service: Service, orgId: string, userId: string, text: string): void {
  const game = gameOf(service, orgId, userId);
  if (isFinished(service, game)) {
    throw new ApiFailure(409, "wordy_finished", "You've played today's word. A new one comes at 00:00 UTC.");
  }
  if (!isWord(text)) {
    throw new ApiFailure(400, "wordy_not_a_word", "That isn't in the word list. It didn't use a try.");
  }
  const next = { ...game, guesses: [...game.guesses, text] };
  // The last guess and the score belong together: a finished game takes no more guesses, so a
  // score missed here would never be made up for.
  service.store.together(() => {
    wordyTables(service).games.put(next);
    if (isFinished(service, next)) keepScore(service, next);
  });
}

/**
 * Meant to run once for each game, at the guess that finishes it; a second run would count the
 * game twice.
 */
function keepScore(service: Service, game: GameRecord): void {
  const { orgId, userId, day, guesses } = game;
  const score = scoreOf(service, orgId, userId);
  // The streak as it stands today, not as stored. With a stored streak of 4, a win makes it 5 if
  // the last win was yesterday, but 1 if it was earlier. A win on the third try adds one at index
  // 2 of the distribution. A loss stores 0 and leaves wonOn alone.
  const { streak: before } = describeScore(score, day);
  const hasWon = isSolved(service, game);
  const streak = hasWon ? before + 1 : 0;
  wordyTables(service).scores.put({
    ...score,
    played: score.played + 1,
    won: score.won + (hasWon ? 1 : 0),
    streak,
    bestStreak: Math.max(score.bestStreak, streak),
    distribution: score.distribution.map((wins, at) => wins + (hasWon && at === guesses.length - 1 ? 1 : 0)),
    wonOn: hasWon ? day : score.wonOn,
  });
}

/** How a day went for those who played to the end, the best first. Games of earlier days are forgotten. */
export function resultsOf(service: Service, orgId: string, day: number) {
  const { gamesIn } = wordyTables(service);
  // Reading a day deletes the ones before it, so days have to be asked for in rising order. Games
  // of later days stay.
  gamesIn.removeAll({ orgId }, { before: { day } });
  // Games that were begun but not finished are left out. A lost one has null tries and sorts as 7,
  // behind a win on the sixth.
  const played = gamesIn.list({ orgId, day }).filter((game) => isFinished(service, game));
  return played
    .map((game) => ({ userId: game.userId, tries: isSolved(service, game) ? game.guesses.length : null }))
    .sort((one, other) => (one.tries ?? MOST_TRIES + 1) - (other.tries ?? MOST_TRIES + 1));
}
