/** Embers in words. */
import * as v from "valibot";
import { EMBER_RATES } from "../../../contract/accounts/ember-rates";
import { ApiError } from "../../application/api/api";
import type { PointsHistoryEntry, PointsQuest } from "./points-api";

/** What a quest asks for, with its goal in the place of {n}, and what it is called afterwards. */
const QUEST_TEXTS: ReadonlyMap<string, readonly [task: string, name: string]> = new Map([
  ["daily-chats", ["Talk in {n} different chats", "Talk in different chats"]],
  ["daily-reactions", ["React to {n} messages from other people", "React to messages"]],
  ["daily-reply", ["Reply to someone else's message", "Reply to someone"]],
  ["profile", ["Add a profile picture and an About me", "Profile picture and About me"]],
  ["friend", ["Make a friend", "Make a friend"]],
  ["communities", ["Join {n} communities", "Join communities"]],
  ["decoration", ["Wear an avatar decoration", "Wear a decoration"]],
  ["two-step", ["Turn on two-step sign-in", "Two-step sign-in"]],
  ["daily-active", ["Chat during {n} different active minutes", "Keep the conversation going"]],
  ["daily-appreciation", ["Appreciate {n} messages from other people", "Share some appreciation"]],
  ["daily-thoughtful", ["Reply thoughtfully to {n} different messages", "Thoughtful replies"]],
  ["daily-conversations", ["Join the conversation in {n} different chats", "Make the rounds"]],
  ["avatar", ["Choose a profile picture", "A face to remember"]],
  ["bio", ["Write your About me", "Tell your story"]],
  ["banner", ["Add a profile banner", "Set the scene"]],
  ["pronouns", ["Add your pronouns if you'd like to share them", "Introduce yourself"]],
  ["first-community", ["Join your first community", "Find your campfire"]],
  ["community-explorer", ["Explore {n} communities", "Explore together"]],
  ["close-circle", ["Make {n} connections", "Build your circle"]],
]);

/**
 * Keyed by the entry's own kind, so a kind added to the record's list doesn't compile until it has
 * a label here. The "quest" and "level" labels serve entries without a detail; with one,
 * historyEntryLabel says more.
 */
const HISTORY_LABELS: Readonly<Record<PointsHistoryEntry["kind"], string>> = {
  visit: "Daily visit",
  streak: "7-day streak",
  chat: "Chatting",
  invite: "Someone you invited stayed",
  quest: "Quest",
  level: "Level up",
  unknown: "Embers",
};

/** For quests that only newer versions know. */
function humanizeQuestId(id: string): string {
  // A run of hyphens and underscores becomes one space, and only the first letter is raised:
  // "night-owl__week" reads "Night owl week".
  const words = id.replace(/[-_]+/g, " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export function questTaskText({ id, goal }: Pick<PointsQuest, "id" | "goal">): string {
  const task = QUEST_TEXTS.get(id)?.[0];
  // A text without {n}, such as that of "friend", comes through unchanged. With a goal of 3,
  // "daily-reactions" gives "React to 3 messages from other people". An id that isn't in the map
  // leaves the task undefined and falls back to its humanized id.
  return task?.replace("{n}", String(goal)) ?? humanizeQuestId(id);
}

export function historyEntryLabel({ kind, detail }: Pick<PointsHistoryEntry, "kind" | "detail">): string {
  if (detail !== null && kind === "quest") {
    // The detail of a quest entry is the quest's id. The second text is taken because an entry
    // carries no goal to put in the place of {n}.
    return `Quest: ${QUEST_TEXTS.get(detail)?.[1] ?? humanizeQuestId(detail)}`;
  }
  if (detail !== null && kind === "level") return `Reached level ${detail}`;
  return HISTORY_LABELS[kind];
}

export function formatEmberAmount(amount: number): string {
  // The sign is a real minus, not a hyphen, so the number is negated first to lose its own: -150
  // gives "−150". Zero counts as a gain and gives "+0".
  return amount < 0 ? `−${-amount}` : `+${amount}`;
}

/** From 0 to 1. */
export function levelProgress(balance: number, cost: number): number {
  // A balance of 160 against a cost of 150 stays at 1, and a negative balance at 0. A cost of zero
  // or less never reaches the division.
  return cost <= 0 ? 0 : Math.min(1, Math.max(0, balance / cost));
}

/** How many of a week's marks shine: all of them on its last day. */
export function streakDaysLit(streak: number): number {
  // Shifting by one before and after the remainder keeps the last day full: with seven days, a
  // streak of 7 gives 7 and a streak of 8 starts again at 1.
  return streak <= 0 ? 0 : ((streak - 1) % EMBER_RATES.streakDays) + 1;
}

const tooDear = v.object({ cost: v.number(), balance: v.number() });

export function levelUpErrorText(error: unknown): string {
  if (!(error instanceof ApiError)) return "Couldn't level up. Try again.";
  const { code, details, message } = error;
  // The details of an error have no sure shape, so both numbers are checked before they go into
  // the sentence. Anything else shows the error's own message.
  if (code !== "not_enough_points" || !v.is(tooDear, details)) return message;
  return `The next level costs ${details.cost} Embers and you have ${details.balance}.`;
}
