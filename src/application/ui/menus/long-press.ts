/** A finger that rests on something asks for its menu, as a right click does. Browsers don't all report that by themselves. */
import type { PointerEvent, TouchEvent } from "react";

const HOLD = 500;
/** A resting finger still moves a little. */
const TREMBLE = 10;

interface Press {
  event: Event;
  x: number;
  y: number;
  timer: ReturnType<typeof setTimeout>;
}

/** There is one finger to hold at a time. */
let press: Press | null = null;
/** Since the menu came, until the next finger. */
let isHeld = false;

function endPress(): void {
  clearTimeout(press?.timer);
  press = null;
}

export function longPressHandlers(
  isMeant: (event: PointerEvent<HTMLElement>) => boolean,
  onHold: (element: HTMLElement, place: { clientX: number; clientY: number }) => void,
) {
  return {
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      // The innermost element answers; what lies around it sees the same event.
      if (event.pointerType !== "touch" || !isMeant(event) || press?.event === event.nativeEvent) return;
      endPress();
      isHeld = false;
      const { currentTarget, clientX, clientY } = event;
      const hold = () => {
        press = null;
        if (!currentTarget.isConnected) return;
        isHeld = true;
        onHold(currentTarget, { clientX, clientY });
      };
      press = { event: event.nativeEvent, x: clientX, y: clientY, timer: setTimeout(hold, HOLD) };
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      if (press && Math.hypot(clientX - press.x, clientY - press.y) > TREMBLE) endPress();
    },
    onPointerUp: endPress,
    // The page scrolls instead.
    onPointerCancel: endPress,
    // Otherwise the finger's leaving counts as a press beside the menu, and closes it.
    onTouchEnd: (event: TouchEvent) => {
      if (isHeld) event.preventDefault();
    },
  };
}
