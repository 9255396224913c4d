/**
 * The time that the whole service goes by. A computer's clock may be wrong for a moment, and what is dated, expires or is
 * removed in that moment would stay so. A leap therefore counts only once the clock has kept to it.
 */
import { uptime } from "node:os";

/** Smaller corrections are everyday. */
const LEAP_MS = 60_000;
/** For as long as the clock has kept to the time before, but no longer than this. */
const PROVEN_MS = 10 * 60_000;
const ASKED_EVERY_MS = 1000;

/** `passed` goes on while the computer sleeps, and nobody sets it. */
export function steadyTime(clock = Date.now, passed = sinceStart()): () => number {
  /** What the clock told when nothing had passed, and since when it has kept to that. */
  let trusted = { start: clock() - passed(), since: passed() };
  let other: typeof trusted | null = null;
  return () => {
    const now = clock();
    const soFar = passed();
    const start = now - soFar;
    if (Math.abs(start - trusted.start) <= LEAP_MS) {
      trusted = { ...trusted, start };
      other = null;
      return now;
    }
    if (!other || Math.abs(start - other.start) > LEAP_MS) other = { start, since: soFar };
    if (soFar - other.since < Math.min(PROVEN_MS, other.since - trusted.since)) {
      return Math.round(trusted.start + soFar);
    }
    trusted = other;
    return now;
  };
}

/** Of the computer. Asking for it takes longer than most of what is timed by it. */
function sinceStart(): () => number {
  let asked = { at: performance.now(), answer: uptime() * 1000 };
  return () => {
    const at = performance.now();
    if (at - asked.at > ASKED_EVERY_MS) asked = { at, answer: uptime() * 1000 };
    return asked.answer + at - asked.at;
  };
}
