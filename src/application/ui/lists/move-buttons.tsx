import { ArrowDown, ArrowUp } from "lucide-react";
import type { MouseEvent } from "react";
import { flushSync } from "react-dom";
import { announcePlace } from "../announce";

interface MoveButtonsProps {
  /** The accessible names. */
  names: readonly [up: string, down: string];
  place: number;
  /** How many rows there are. */
  count: number;
  onMove: (offset: -1 | 1) => void;
}

/** Move a row of a list by one place. */
export function MoveButtons({ names: [up, down], place, count, onMove }: MoveButtonsProps) {
  /** The focus goes with the row. At the end of the list only the other way is left. */
  const move = (offset: -1 | 1) => (event: MouseEvent<HTMLButtonElement>) => {
    const pressed = event.currentTarget;
    const other = offset < 0 ? pressed.nextElementSibling : pressed.previousElementSibling;
    flushSync(() => onMove(offset));
    const next = pressed.disabled ? other : pressed;
    if (next instanceof HTMLElement) next.focus();
    announcePlace(place + offset, count);
  };
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={up}
        title={up}
        disabled={place === 0}
        onClick={move(-1)}
      >
        <ArrowUp size={16} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label={down}
        title={down}
        disabled={place === count - 1}
        onClick={move(1)}
      >
        <ArrowDown size={16} aria-hidden />
      </button>
    </>
  );
}
