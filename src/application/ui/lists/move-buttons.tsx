import { ArrowDown, ArrowUp } from "lucide-react";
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
  const ways = [
    { name: up, offset: -1, Icon: ArrowUp, isAtEnd: place === 0 },
    { name: down, offset: 1, Icon: ArrowDown, isAtEnd: place === count - 1 },
  ] as const;
  const move = (offset: -1 | 1) => {
    onMove(offset);
    announcePlace(place + offset, count);
  };
  return ways.map(({ name, offset, Icon, isAtEnd }) => (
    <button
      key={offset}
      type="button"
      className="icon-button"
      aria-label={name}
      title={name}
      // Not "disabled": whoever has moved the row there goes on from it.
      aria-disabled={isAtEnd || undefined}
      onClick={() => isAtEnd || move(offset)}
    >
      <Icon size={16} aria-hidden />
    </button>
  ));
}
