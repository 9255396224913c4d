/** Decides how far below its quality a screen share goes out while the connection or the computer can't keep up. */
import {
  SHARE_DOWN_AFTER,
  SHARE_DOWN_GAP_MS,
  SHARE_QUALITY_PRESETS,
  SHARE_QUALITY_STEPS,
  SHARE_RELAPSE_MS,
  SHARE_UP_AFTER,
  SHARE_UP_WAIT_MAX_MS,
  SHARE_UP_WAIT_MS,
  type ShareLimitation,
  type ShareQuality,
  type ShareQualityStep,
} from "../share-quality";

export class ShareQualityLadder {
  /** The step in use; 0 is the quality itself. */
  level = 0;
  private bad = 0;
  private good = 0;
  private changedAt = Number.NEGATIVE_INFINITY;
  private upgradedAt = Number.NEGATIVE_INFINITY;
  private upWaitMs = SHARE_UP_WAIT_MS;

  constructor(readonly quality: ShareQuality) {}

  get current(): ShareQualityStep {
    return SHARE_QUALITY_STEPS[this.quality][this.level] ?? SHARE_QUALITY_PRESETS[this.quality];
  }

  sample(limitation: ShareLimitation, now: number): void {
    const isLimited = limitation === "bandwidth" || limitation === "cpu";
    this.bad = isLimited ? this.bad + 1 : 0;
    this.good = limitation === "none" ? this.good + 1 : 0;
    const isLast = this.level === SHARE_QUALITY_STEPS[this.quality].length - 1;
    const sinceChange = now - this.changedAt;
    if (this.bad >= SHARE_DOWN_AFTER && !isLast && sinceChange >= SHARE_DOWN_GAP_MS) {
      // A step up that didn't hold is tried again later and later.
      if (now - this.upgradedAt < SHARE_RELAPSE_MS) {
        this.upWaitMs = Math.min(SHARE_UP_WAIT_MAX_MS, 2 * this.upWaitMs);
      }
      this.move(this.level + 1, now);
    } else if (this.good >= SHARE_UP_AFTER && this.level > 0 && sinceChange >= this.upWaitMs) {
      this.upgradedAt = now;
      this.move(this.level - 1, now);
    }
  }

  private move(level: number, now: number): void {
    this.level = level;
    this.changedAt = now;
    this.bad = 0;
    this.good = 0;
  }
}
