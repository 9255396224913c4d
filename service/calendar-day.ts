import { DAY_MS } from "../contract/time/durations";

/** Counts the days that all places have in common. */
export function dayOf(time: number): number {
  return Math.floor(time / DAY_MS);
}
