/** What the user says of themselves for a while, and when notifications speak again. */
import { HOUR_MS, MINUTE_MS } from "../../../contract/time/durations";
import type { Engine } from "../../application/engine/engine";
import { updateOwnUser } from "../own-user";

/**
 * Pairs of id and label, in the order the select shows them. StatusEnd is derived from the ids, so
 * a new one here also needs a case in statusClearTime.
 */
export const STATUS_ENDS = [
  ["never", "Don't clear"],
  ["30m", "30 minutes"],
  ["1h", "1 hour"],
  ["4h", "4 hours"],
  ["today", "Today"],
  ["week", "This week"],
] as const;
export type StatusEnd = (typeof STATUS_ENDS)[number][0];

export const STATUS_PRESETS: readonly { emoji: string; text: string; end: StatusEnd }[] = [
  { emoji: "📅", text: "In a meeting", end: "1h" },
  { emoji: "🚌", text: "Commuting", end: "30m" },
  { emoji: "🤒", text: "Out sick", end: "today" },
  { emoji: "🌴", text: "Vacationing", end: "never" },
  { emoji: "🏡", text: "Working remotely", end: "today" },
];

export const PAUSE_ENDS = [
  ["30m", "30 minutes"],
  ["1h", "1 hour"],
  ["2h", "2 hours"],
  ["tomorrow9", "Until tomorrow, 9:00"],
] as const;
export type PauseEnd = (typeof PAUSE_ENDS)[number][0];

/** By the calendar, so that the night when the clocks change is as long as it is. */
function midnightAfter(now: number, days: number, hour = 0): number {
  // The Date constructor carries surplus days over: 31 December plus 1 day gives 1 January of the
  // next year. Adding 24 hours instead would miss midnight when the clocks change.
  const date = new Date(now);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hour).getTime();
}

/**
 * Gives the moment in milliseconds, or null for a status that stays. Short ends count from `now`,
 * the others end at a local midnight.
 */
export function statusClearTime(end: StatusEnd, now = Date.now()): number | null {
  switch (end) {
    case "never":
      return null;
    case "30m":
      return now + 30 * MINUTE_MS;
    case "1h":
      return now + HOUR_MS;
    case "4h":
      return now + 4 * HOUR_MS;
    case "today":
      return midnightAfter(now, 1);
    case "week":
      // Days until the next Monday, with Sunday as day 0. Wednesday: (7 - 3) % 7 + 1 = 5. Sunday:
      // 7 % 7 + 1 = 1; without the remainder it would be 8. Monday: 6 + 1 = 7, never the same day.
      return midnightAfter(now, ((7 - new Date(now).getDay()) % 7) + 1);
  }
}

export function notificationPauseEnd(end: PauseEnd, now = Date.now()): number {
  switch (end) {
    case "30m":
      return now + 30 * MINUTE_MS;
    case "1h":
      return now + HOUR_MS;
    case "2h":
      return now + 2 * HOUR_MS;
    case "tomorrow9":
      // Always the next calendar day, even just after midnight: at 00:30 on Tuesday it gives
      // Wednesday at 9:00.
      return midnightAfter(now, 1, 9);
  }
}

interface Status {
  statusText?: string | null;
  statusEmoji?: string | null;
  statusExpiresAt?: number | null;
}

/**
 * The loose comparison takes null and undefined alike as "no end".
 */
function isStatusActive({ statusExpiresAt }: Status, now = Date.now()): boolean {
  return statusExpiresAt == null || statusExpiresAt > now;
}

/** Null when there is none, or when its time is over. */
export function activeStatusText(status: Status, now = Date.now()): string | null {
  if (!isStatusActive(status, now)) return null;
  // Empty parts go before the join, so an emoji alone has no space after it. With neither part the
  // join gives "", which becomes null.
  return [status.statusEmoji, status.statusText].filter(Boolean).join(" ") || null;
}

/**
 * Sends all three fields each time, so no part of the former status stays behind. Three nulls
 * clear it.
 */
export async function setOwnStatus(
  engine: Engine,
  statusText: string | null,
  statusEmoji: string | null,
  statusExpiresAt: number | null,
): Promise<void> {
  await updateOwnUser(engine, { statusText, statusEmoji, statusExpiresAt });
}
