import { type MouseEvent, type PointerEvent, type TouchEvent, useRef } from "react";
import { LongPressTracker, type Touch, vibrate } from "./gestures";

/** A click so soon after the menu has come belongs to the finger that asked for it. */
const SWALLOW_MS = 400;

export const touchOf = ({ clientX, clientY, timeStamp }: PointerEvent): Touch => ({
  x: clientX,
  y: clientY,
  time: timeStamp,
});

/** Calls back with the element under a finger or pen that rests on it. */
export function useLongPress(onHold: (pressed: Element) => void) {
  const press = useRef<{ tracker: LongPressTracker; hasFired: boolean; releasedAt: number } | null>(null);
  const release = ({ timeStamp }: PointerEvent) => {
    press.current?.tracker.end();
    if (press.current?.hasFired) press.current.releasedAt = timeStamp;
  };
  return {
    onPointerDown: (event: PointerEvent) => {
      const { target, pointerType } = event;
      press.current?.tracker.end();
      if (pointerType === "mouse" || !(target instanceof Element)) return;
      const tracker = new LongPressTracker(() => {
        if (press.current) press.current.hasFired = true;
        vibrate();
        if (target.isConnected) onHold(target);
      });
      press.current = { tracker, hasFired: false, releasedAt: 0 };
      tracker.down(touchOf(event));
    },
    onPointerMove: (event: PointerEvent) => press.current?.tracker.move(touchOf(event)),
    onPointerUp: release,
    onPointerCancel: release,
    // Otherwise the finger's leaving counts as a press beside the menu, and closes it.
    onTouchEnd: (event: TouchEvent) => {
      if (press.current?.hasFired) event.preventDefault();
    },
    onClickCapture: (event: MouseEvent) => {
      const { releasedAt = 0 } = press.current ?? {};
      press.current = null;
      if (releasedAt === 0 || event.timeStamp - releasedAt >= SWALLOW_MS) return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}
