import { ArrowDown, ArrowUp } from "lucide-react";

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
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={up}
        title={up}
        disabled={place === 0}
        onClick={() => onMove(-1)}
      >
        <ArrowUp size={16} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label={down}
        title={down}
        disabled={place === count - 1}
        onClick={() => onMove(1)}
      >
        <ArrowDown size={16} aria-hidden />
      </button>
    </>
  );
}
