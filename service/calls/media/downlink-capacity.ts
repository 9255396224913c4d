/** What the line to one page can carry: by how many sizes the pictures that it gets have to be smaller than the best. */
const LOOK_EVERY_MS = 1000;
/** Of the packets, those that may get lost before the line counts as too slow. */
const TOLERATED = 0.1;
/** In a second, so many packets and this part of what was sent go out again. */
const LEAST_REPEATS = 10;
const MOST_REPEATED = 0.25;
const SMALLEST = 2;
/** What was on its way before a change still gets lost after it. */
const SETTLING_MS = 3000;
const FIRST_WAIT_MS = 20_000;
const LONGEST_WAIT_MS = 160_000;

export class DownlinkCapacity {
  smaller = 0;
  private sent = 0;
  private lost = 0;
  private repeated = 0;
  private lookedAt = 0;
  private changedAt = 0;
  private waitMs = FIRST_WAIT_MS;
  private isTrying = false;

  noteSent(now: number): void {
    this.sent++;
    if (now - this.lookedAt < LOOK_EVERY_MS) return;
    const isSlow = this.lost > this.sent * TOLERATED;
    this.lookedAt = now;
    this.sent = 0;
    this.lost = 0;
    this.repeated = 0;
    const unchangedMs = now - this.changedAt;
    const hasFailed = isSlow && this.isTrying && unchangedMs < FIRST_WAIT_MS;
    // Each try that fails costs the page a moment of its picture.
    if (hasFailed) this.waitMs = Math.min(2 * this.waitMs, LONGEST_WAIT_MS);
    if (isSlow && this.smaller < SMALLEST && (hasFailed || unchangedMs >= SETTLING_MS)) this.change(1, now);
    else if (!isSlow && this.smaller > 0 && unchangedMs >= this.waitMs) this.change(-1, now);
  }

  noteLost(): void {
    this.lost++;
  }

  /** Whoever has a full line asks for the same again and again, and the answers would keep it full. */
  takesRepeat(): boolean {
    return this.repeated++ < LEAST_REPEATS + this.sent * MOST_REPEATED;
  }

  private change(by: 1 | -1, now: number): void {
    this.smaller += by;
    this.changedAt = now;
    this.isTrying = by < 0;
  }
}
