/** One finger across the viewer goes on to the next picture, unless the picture itself can be moved that way. */
import { type TouchEvent, useRef } from "react";
import { isRightToLeft } from "../../application/ui/viewport";

const SHORTEST = 60;

/** The finger pulls the next picture in from the end of the line. */
export function useSwipe(onSwipe: (towards: "start" | "end") => void) {
  const start = useRef<{ x: number; y: number } | null>(null);
  return {
    onTouchStart: ({ touches, target }: TouchEvent) => {
      const finger = touches[0];
      const isFree = touches.length === 1 && !canMoveAcross(target);
      start.current = isFree && finger ? { x: finger.clientX, y: finger.clientY } : null;
    },
    onTouchEnd: ({ changedTouches }: TouchEvent) => {
      const finger = changedTouches[0];
      if (!start.current || !finger) return;
      const across = finger.clientX - start.current.x;
      const along = finger.clientY - start.current.y;
      start.current = null;
      if (Math.abs(across) < SHORTEST || Math.abs(across) < 2 * Math.abs(along)) return;
      onSwipe(across < 0 === isRightToLeft() ? "start" : "end");
    },
  };
}

function canMoveAcross(target: EventTarget): boolean {
  if (!(target instanceof Element)) return false;
  const scroller = target.closest(".image-viewer");
  return (
    target.closest("input") !== null || (scroller !== null && scroller.scrollWidth > scroller.clientWidth)
  );
}
