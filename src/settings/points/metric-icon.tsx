/*
 * Draws the icon of a leaderboard metric at the wanted size, hidden from screen readers, so a
 * label has to stand beside it.
 */
import { Crown, Headphones, type LucideIcon, MessageCircle, UserRoundPlus } from "lucide-react";
import { EmberIcon } from "./ember-icon";
import type { LeaderboardMetric } from "./leaderboards-api";

/**
 * Embers are left out because they have their own flame. Every other metric must have an icon
 * here, or this doesn't compile.
 */
const ICONS: Readonly<Record<Exclude<LeaderboardMetric, "embers">, LucideIcon>> = {
  level: Crown,
  messages: MessageCircle,
  voice: Headphones,
  invites: UserRoundPlus,
};

export function MetricIcon({ metric, size }: { metric: LeaderboardMetric; size: number }) {
  // Returning early also narrows the type, which is what allows the lookup in ICONS below.
  if (metric === "embers") return <EmberIcon size={size} />;
  const Icon = ICONS[metric];
  return <Icon size={size} aria-hidden />;
}
