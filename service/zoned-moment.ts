import { zonedTimeToInstant, zonedWallClock } from "../contract/time/zoned-time";

/**
 * When a zone's clocks and calendars show a time, given as the one that shows it in UTC. A time that the clocks leave out
 * comes after the gap, not before it.
 */
export function momentOf(shown: number, timeZone: string): number {
  const text = new Date(shown).toISOString();
  const moment = zonedTimeToInstant(text.slice(0, 10), text.slice(11, 16), timeZone) ?? Number.NaN;
  return moment + Math.max(0, shown - zonedWallClock(moment, timeZone));
}
