/** Holds back whoever tries too often. A restart forgets the attempts. */
import { ApiFailure } from "./failure";

export interface Limit {
  times: number;
  withinMs: number;
}

export class Limits {
  private readonly attempts = new Map<string, number[]>();

  constructor(private readonly now: () => number) {}

  /** Counts an attempt before its outcome is known, so that a burst of guesses can't slip past the count. */
  attempt(key: string, limit: Limit): void {
    const now = this.now();
    const recent = (this.attempts.get(key) ?? []).filter((time) => time > now - limit.withinMs);
    const [oldest] = recent;
    if (oldest !== undefined && recent.length >= limit.times) {
      const wait = (oldest + limit.withinMs - now) / 1000;
      throw new ApiFailure(429, "rate_limited", "Too many attempts. Wait a little.", undefined, wait);
    }
    this.attempts.set(key, [...recent, now]);
  }

  /** A right attempt doesn't count. The wrong ones around it do, so that it gives nobody new guesses. */
  forgive(key: string): void {
    this.attempts.get(key)?.pop();
  }
}
