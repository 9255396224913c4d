/** What each leaderboard counts, in words. */
import { formatCount } from "../../i18n/numbers";
import type { LeaderboardMetric } from "./leaderboards-api";

/**
 * The fixed texts around one board. They don't depend on the answer of the service, so the page
 * can show the label, period and description while the ranking is still loading.
 */
interface MetricTexts {
  label: string;
  /**
   * Must be a plural that ends in a single "s", because formatMetricValue cuts off the last letter
   * for a score of one. The units of levels and Embers are never cut.
   */
  unit: string;
  period: "ALL TIME" | "LAST 7 DAYS";
  description: string;
  /** Where nobody is ranked yet. */
  empty: string;
  footnote: string;
}

/**
 * Shared by the two boards that cover the last seven days, messages and voice.
 */
const WEEKLY =
  "Only community channels you can view count here. Direct messages and private calls never count. Voice time uses retained participation records; overlapping devices count once.";

/**
 * The Record type asks for an entry for each metric, so adding one to LEADERBOARD_METRICS doesn't
 * compile until its texts are here.
 */
export const LEADERBOARD_TEXTS: Readonly<Record<LeaderboardMetric, MetricTexts>> = {
  level: {
    label: "Level",
    unit: "level",
    period: "ALL TIME",
    description: "The next chapter starts with you. Meet Vantro’s highest account levels.",
    empty: "A new chapter is waiting. Spend earned Embers on your first level to join the board.",
    footnote:
      "Account levels start ranking at level 2. Earn Embers through quests, visits and conversations, then spend them to level up.",
  },
  messages: {
    label: "Messages",
    unit: "messages",
    period: "LAST 7 DAYS",
    description: "Keeping the conversation going, one message at a time.",
    empty: "No messages this week yet. Start a conversation in one of your community channels.",
    footnote: WEEKLY,
  },
  voice: {
    label: "Voice",
    unit: "minutes",
    period: "LAST 7 DAYS",
    description: "Good company, great conversations. Recorded voice room time this week.",
    empty: "It’s quiet around the campfire. Spend a minute in a community voice room to get started.",
    footnote: WEEKLY,
  },
  embers: {
    label: "Embers",
    unit: "Embers",
    period: "ALL TIME",
    description: "A little warmth goes a long way. The most Embers earned, ever.",
    empty: "The first sparks are still ahead. Complete quests and check in to earn Embers.",
    footnote: "Lifetime earnings count here. Spending Embers on levels never lowers this score.",
  },
  invites: {
    label: "Invites",
    unit: "invites",
    period: "ALL TIME",
    description: "Making room for more. Invitations that became lasting connections.",
    empty: "Your people are out there. Invite credits count after a friend stays for seven days.",
    footnote:
      "Only credited invitations count: a friend must stay for seven days, within the monthly reward limit.",
  },
};

/**
 * Puts a score into words for the ranking, with the number formatted by formatCount.
 */
export function formatMetricValue(metric: LeaderboardMetric, value: number): string {
  const { unit } = LEADERBOARD_TEXTS[metric];
  // A level is a position and not an amount, so the word comes first and there is no plural: 12
  // becomes "Level 12".
  if (metric === "level") return `Level ${formatCount(value)}`;
  // Embers keep their name for a single one too. So 1 with "messages" gives "1 message", 2500
  // gives "2,500 messages", and 1 with "Embers" stays "1 Embers".
  const isOne = value === 1 && metric !== "embers";
  return `${formatCount(value)} ${isOne ? unit.slice(0, -1) : unit}`;
}
