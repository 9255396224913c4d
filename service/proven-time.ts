/**
 * The time by which something may end for good. A computer that starts once with its clock a year ahead would otherwise sign
 * everybody out, and clear away what is planned or waited for: time in which the service didn't run counts only when the
 * start before has seen its end.
 */
import type { SessionRecord } from "./accounts/records";
import type { Table } from "./store/table";

export function provenTime(sessions: Table<SessionRecord>, now: () => number): () => number {
  const started = now();
  // Whoever uses the service leaves the time.
  const seen = sessions
    .filter(() => true)
    .reduce((latest, { lastUsedAt }) => Math.max(latest, lastUsedAt), 0);
  const unproven = seen === 0 ? 0 : Math.max(0, started - seen);
  return () => now() - unproven;
}
