/**
 * What the line from one page can carry. Browsers find out by themselves, but a full line they keep full: a part of
 * everything gets lost then, or comes ever later. From here they hear how much less they have to send.
 */
const LOOK_EVERY_MS = 1000;
/** Of the packets, those that may get lost before the line counts as full. */
const TOLERATED = 0.02;
/** What comes so much later than at best has waited for others before it. */
const LONG_WAIT_MS = 100;
/** Of what a full line carries, until nothing waits any more. */
const KEPT = 0.7;
const DRAINING_MS = 2000;
const WEAK_FOR_MS = 20_000;
/** With each second, where the line was full before and elsewhere. */
const GROWTH = { careful: 1.02, quick: 1.1 };
/** In bits a second. A line that loses much at any speed isn't left with nothing. */
const LEAST = 250_000;
/** No page needs more. */
const MOST = 15_000_000;
/** The clocks of sender and receiver may drift apart by as much. */
const DRIFT = 0.0005;

export class UplinkCapacity {
  /** How many bits a second the page may send; null while it finds out by itself. */
  limit: number | null = null;
  /** By how much everything comes later than at best. */
  wait = 0;
  /** Of the reports since the last look. One alone may be late because a computer is busy. */
  private waits: number[] = [];
  private tolerated = TOLERATED;
  private quickest: { sentAt: number; heardAt: number } | null = null;
  private full = { at: Number.NEGATIVE_INFINITY, speed: 0 };
  /** Since the last look. */
  private heard = { bits: 0, packets: 0, expected: 0 };
  private lastNumber: number | null = null;
  private lookedAt = 0;

  isWeak(now: number): boolean {
    return now - this.full.at < WEAK_FOR_MS;
  }

  /** When a report was written by the sender's clock, which needn't be right. */
  noteReport(sentAt: number, heardAt: number): void {
    const { quickest } = this;
    const passed = heardAt - (quickest?.heardAt ?? heardAt);
    const wait = Math.max(0, passed * (1 - DRIFT) - (sentAt - (quickest?.sentAt ?? sentAt)));
    if (wait === 0) this.quickest = { sentAt, heardAt };
    this.waits.push(wait);
  }

  /** All packets of a page are numbered together. Answers whether there is a limit to be told. */
  note(number: number, bytes: number, now: number): boolean {
    const { heard } = this;
    const step = (number - (this.lastNumber ?? number - 1)) & 0xffff;
    if (step < 0x8000) {
      this.lastNumber = number;
      heard.expected += step;
    }
    heard.packets++;
    heard.bits += 8 * bytes;
    if (now - this.lookedAt < LOOK_EVERY_MS) return false;
    this.look(now);
    return this.limit !== null;
  }

  private look(now: number): void {
    const { bits, packets, expected } = this.heard;
    const speed = (bits * 1000) / (now - this.lookedAt);
    const lost = 1 - packets / expected;
    const isDraining = now - this.full.at < DRAINING_MS;
    if (this.waits.length > 0) this.wait = Math.min(...this.waits);
    this.waits = [];
    this.lookedAt = now;
    this.heard = { bits: 0, packets: 0, expected: 0 };
    // What is lost though little is sent would be lost at any speed.
    if (isDraining) this.tolerated = Math.max(TOLERATED, 2 * lost);
    else if (lost > this.tolerated || this.wait > LONG_WAIT_MS) {
      this.full = { at: now, speed };
      this.limit = Math.max(LEAST, speed * KEPT);
    } else if (this.limit !== null) this.limit = this.grow(this.limit);
  }

  private grow(limit: number): number | null {
    if (limit > MOST) return null;
    const isNear = limit > this.full.speed * 0.9 && limit < this.full.speed * 1.2;
    return limit * (isNear ? GROWTH.careful : GROWTH.quick);
  }
}
