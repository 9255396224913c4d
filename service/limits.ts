/** Holds back whoever tries too often. A restart forgets the attempts. */
import { ApiFailure } from "./failure";

export interface Limit {
  times: number;
  withinMs: number;
}

interface Attempts {
  times: readonly number[];
  /** From then on none of them counts any more. */
  overAt: number;
}

const CLEAR_EVERY_MS = 60_000;

export class Limits {
  private readonly attempts = new Map<string, Attempts>();
  private clearedAt = 0;

  constructor(private readonly now: () => number) {}

  /** Counts an attempt before its outcome is known, so that a burst of guesses can't slip past the count. */
  attempt(key: string, limit: Limit): void {
    const wait = this.count(key, limit) / 1000;
    if (wait > 0)
      throw new ApiFailure(429, "rate_limited", "Too many attempts. Wait a little.", undefined, wait);
  }

  /** Gives the milliseconds until the next attempt is let through. This one is, and counts, when there are none. */
  count(key: string, limit: Limit): number {
    const now = this.now();
    this.clear(now);
    const recent = (this.attempts.get(key)?.times ?? []).filter((time) => time > now - limit.withinMs);
    const [oldest] = recent;
    if (oldest !== undefined && recent.length >= limit.times) return oldest + limit.withinMs - now;
    this.attempts.set(key, { times: [...recent, now], overAt: now + limit.withinMs });
    return 0;
  }

  /** A right attempt doesn't count. The wrong ones around it do, so that it gives nobody new guesses. */
  forgive(key: string): void {
    const known = this.attempts.get(key);
    if (known) this.attempts.set(key, { ...known, times: known.times.slice(0, -1) });
  }

  /** What was tried before says nothing any more. */
  forget(key: string): void {
    this.attempts.delete(key);
  }

  /** Keys hold whatever strangers have typed, so there is no end to them. */
  private clear(now: number): void {
    if (now - this.clearedAt < CLEAR_EVERY_MS) return;
    this.clearedAt = now;
    for (const [key, { overAt }] of this.attempts) if (overAt <= now) this.attempts.delete(key);
  }
}
