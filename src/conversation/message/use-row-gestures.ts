/** Swipe to reply and double tap to react, for all rows of a timeline at once. */
import { type MouseEvent, type PointerEvent, useRef } from "react";
import { DoubleTapTracker, SwipeTracker, vibrate } from "./gestures";
import { touchOf } from "./use-long-press";

/** Taps on these are meant for them. */
const INTERACTIVE =
  'a, button, img, video, audio, input, textarea, select, [role="button"], [contenteditable]:not([contenteditable="false"])';
/** After a finger has left, browsers tell of a double click as well. */
const SAME_TAP_MS = 600;

/** There, a double click selects a word. Beside the words, their box is as empty as the rest of the row. */
function isOnWords(target: Element, { clientX: x, clientY: y }: MouseEvent): boolean {
  if (!target.closest(".message-text")) return false;
  const words = document.createRange();
  words.selectNodeContents(target);
  const lines = [...words.getClientRects()];
  return lines.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom);
}

export interface RowGestures {
  /** Null where a swipe does nothing. */
  swipe: (row: HTMLElement) => (() => void) | null;
  doubleTap: (row: HTMLElement) => (() => void) | null;
  rowAt: (target: EventTarget) => HTMLElement | null;
}

export function useRowGestures({ swipe, doubleTap, rowAt }: RowGestures) {
  const tracked = useRef({
    swipe: new SwipeTracker(),
    taps: new DoubleTapTracker(),
    releasedAt: 0,
    hasReacted: false,
  });
  const drawn = useRef<{ row: HTMLElement; reply: () => void; isMoving: boolean } | null>(null);

  const shift = (pixels: number) => {
    if (!drawn.current) return;
    const { row } = drawn.current;
    drawn.current.isMoving ||= pixels !== 0;
    row.classList.toggle("swiping", pixels !== 0);
    row.style.translate = pixels === 0 ? "" : `${pixels}px`;
  };
  const cancel = () => {
    tracked.current.swipe.cancel();
    tracked.current.taps.reset();
    shift(0);
    drawn.current = null;
  };
  return {
    onPointerDown: (event: PointerEvent) => {
      tracked.current.hasReacted = false;
      if (event.pointerType === "mouse") return;
      const row = rowAt(event.target);
      const reply = row && swipe(row);
      drawn.current = reply ? { row, reply, isMoving: false } : null;
      if (reply) tracked.current.swipe.down(touchOf(event));
    },
    onPointerMove: (event: PointerEvent) => {
      if (drawn.current) shift(tracked.current.swipe.move(touchOf(event)));
    },
    onPointerUp: (event: PointerEvent) => {
      const { target, pointerType, timeStamp } = event;
      if (pointerType === "mouse") return;
      const { swipe: swiped, taps } = tracked.current;
      tracked.current.releasedAt = timeStamp;
      const { reply, isMoving = false } = drawn.current ?? {};
      const hasFired = swiped.up();
      shift(0);
      drawn.current = null;
      if (hasFired) {
        vibrate();
        reply?.();
      }
      const row = rowAt(target);
      const react = row && doubleTap(row);
      const isTap = !isMoving && target instanceof Element && !target.closest(INTERACTIVE);
      if (!react || !isTap) taps.reset();
      else if (taps.tap(touchOf(event))) {
        tracked.current.hasReacted = true;
        react();
      }
    },
    onClickCapture: (event: MouseEvent) => {
      if (!tracked.current.hasReacted) return;
      tracked.current.hasReacted = false;
      // By now the new reaction may stand under the finger, whose click would take it back.
      event.preventDefault();
      event.stopPropagation();
    },
    onPointerCancel: cancel,
    onDoubleClick: (event: MouseEvent) => {
      const { target, timeStamp } = event;
      if (timeStamp - tracked.current.releasedAt < SAME_TAP_MS || !(target instanceof Element)) return;
      if (target.closest(INTERACTIVE) || isOnWords(target, event)) return;
      const row = rowAt(target);
      const react = row && doubleTap(row);
      if (!react) return;
      window.getSelection()?.removeAllRanges();
      react();
    },
  };
}
