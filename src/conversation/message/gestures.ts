/** What a finger or a pen does on a message: hold it, draw it aside, tap it twice. The mouse has other ways for all three. */

const HOLD_MS = 450;
/** A resting finger still moves a little. */
const TREMBLE_PX = 10;
const LONGEST_SWIPE_PX = 96;
const SWIPE_FIRES_AT_PX = 64;
const SECOND_TAP_MS = 300;
const SECOND_TAP_PX = 24;

export interface Touch {
  x: number;
  y: number;
  time: number;
}

/** Follows one press. A finger that has rested long enough, and not moved, asks for the menu. */
export class LongPressTracker {
  private start: Touch | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly onHold: () => void) {}

  down(touch: Touch): void {
    this.end();
    this.start = touch;
    this.timer = setTimeout(() => {
      this.end();
      this.onHold();
    }, HOLD_MS);
  }

  move({ x, y }: Touch): void {
    if (this.start && Math.hypot(x - this.start.x, y - this.start.y) > TREMBLE_PX) this.end();
  }

  end(): void {
    clearTimeout(this.timer);
    this.start = null;
  }
}

/** Follows one finger that may draw the message to the left. */
export class SwipeTracker {
  private start: Touch | null = null;
  private isHorizontal = false;
  private shift = 0;

  down(touch: Touch): void {
    this.cancel();
    this.start = touch;
  }

  /** Answers how far the message is drawn aside, as pixels of 0 or less. */
  move({ x, y }: Touch): number {
    if (!this.start) return 0;
    const [byX, byY] = [x - this.start.x, y - this.start.y];
    if (!this.isHorizontal) {
      if (Math.hypot(byX, byY) <= TREMBLE_PX) return 0;
      if (Math.abs(byY) >= Math.abs(byX) || byX > 0) {
        this.cancel();
        return 0;
      }
      this.isHorizontal = true;
    }
    this.shift = Math.max(-LONGEST_SWIPE_PX, Math.min(0, byX));
    return this.shift;
  }

  /** Answers whether the message was drawn far enough. */
  up(): boolean {
    const hasFired = this.shift <= -SWIPE_FIRES_AT_PX;
    this.cancel();
    return hasFired;
  }

  cancel(): void {
    this.start = null;
    this.isHorizontal = false;
    this.shift = 0;
  }
}

export class DoubleTapTracker {
  private first: Touch | null = null;

  /** Answers whether this tap is the second of a pair. */
  tap(touch: Touch): boolean {
    const { first } = this;
    const isSecond =
      first !== null &&
      touch.time - first.time <= SECOND_TAP_MS &&
      Math.hypot(touch.x - first.x, touch.y - first.y) <= SECOND_TAP_PX;
    this.first = isSecond ? null : touch;
    return isSecond;
  }

  reset(): void {
    this.first = null;
  }
}

/** A short answer to the fingertip, on devices that can. */
export function vibrate(): void {
  navigator.vibrate?.(8);
}
