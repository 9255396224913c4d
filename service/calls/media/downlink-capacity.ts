/** What the line to one page can carry: by how many steps the pictures that it gets have to be less than the best. */
const LOOK_EVERY_MS = 1000;
/** Of the packets, those that may get lost before the line counts as too slow. */
const TOLERATED = 0.1;
/** What is on its way so much longer than at best waits for others before it. */
const LONG_WAIT_MS = 250;
/** Nothing takes so long at best. */
const TOO_LONG_MS = 500;
const LATE_REPORTS = 3;
/** In a second, so many packets and this part of what was sent go out again. */
const LEAST_REPEATS = 10;
const MOST_REPEATED = 0.25;
/** There are three sizes, and three ranks of pictures. */
const MOST_STEPS = 2;
/** What was on its way before a change still gets lost after it. */
const SETTLING_MS = 3000;
const FIRST_WAIT_MS = 20_000;
const LONGEST_WAIT_MS = 160_000;

export class DownlinkCapacity {
  stepsDown = 0;
  private sent = 0;
  private lost = 0;
  private repeated = 0;
  private lastWait = 0;
  private shortestWait = TOO_LONG_MS - LONG_WAIT_MS;
  private late = 0;
  private lookedAt = 0;
  private changedAt = 0;
  private waitMs = FIRST_WAIT_MS;
  private isTrying = false;

  /** Also while a try may still fail. */
  isWeak(now: number): boolean {
    return this.stepsDown > 0 || (this.isTrying && now - this.changedAt < FIRST_WAIT_MS);
  }

  /** Of a picture that comes in one size, the highest rank that is sent. */
  get highestRank(): number {
    return MOST_STEPS - this.stepsDown;
  }

  noteSent(now: number): void {
    this.sent++;
    if (now - this.lookedAt >= LOOK_EVERY_MS) this.look(now);
  }

  private look(now: number): void {
    const isSlow = this.lost > this.sent * TOLERATED || this.late >= LATE_REPORTS;
    this.lookedAt = now;
    this.sent = 0;
    this.lost = 0;
    this.repeated = 0;
    const unchangedMs = now - this.changedAt;
    const hasFailed = isSlow && this.isTrying && unchangedMs < FIRST_WAIT_MS;
    // Each try that fails costs the page a moment of its picture.
    if (hasFailed) this.waitMs = Math.min(2 * this.waitMs, LONGEST_WAIT_MS);
    if (isSlow && this.stepsDown < MOST_STEPS && (hasFailed || unchangedMs >= SETTLING_MS)) {
      this.change(1, now);
    } else if (!isSlow && this.stepsDown > 0 && unchangedMs >= this.waitMs) this.change(-1, now);
  }

  noteLost(): void {
    this.lost++;
  }

  /**
   * Hears how long something is on its way that hasn't arrived. Many lines lose nothing for seconds, but deliver it ever
   * later, the sound too. After a change the wait becomes shorter by itself.
   */
  noteWait(wait: number, now: number): void {
    const isLong = wait > this.shortestWait + LONG_WAIT_MS;
    this.late = isLong ? Math.max(0, this.late + (wait < this.lastWait ? -1 : 1)) : 0;
    this.lastWait = wait;
    this.shortestWait = Math.min(this.shortestWait, wait);
    if (this.late >= LATE_REPORTS) this.look(now);
  }

  /** Whoever has a full line asks for the same again and again, and the answers would keep it full. */
  takesRepeat(): boolean {
    return this.repeated++ < LEAST_REPEATS + this.sent * MOST_REPEATED;
  }

  private change(by: 1 | -1, now: number): void {
    this.stepsDown += by;
    this.changedAt = now;
    this.isTrying = by < 0;
  }
}
