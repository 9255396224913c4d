/*
 * Turns milliseconds into words, rounding up twice: 60,001 ms make 61 seconds, and those make 2
 * minutes.
 */
import { pluralize } from "../../i18n/pluralize";

/** Fills "Try again in …". */
export function formatWaitTime(milliseconds?: number): string {
  if (!milliseconds) return "a moment";
  const seconds = Math.ceil(milliseconds / 1000);
  if (seconds < 60) return pluralize(seconds, "second");
  const minutes = Math.ceil(seconds / 60);
  return minutes === 1 ? "a minute" : `${minutes} minutes`;
}
