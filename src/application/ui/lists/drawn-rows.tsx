/**
 * The rows of a list that may have thousands. Only those near the part in sight exist, with room in place of the others,
 * so that a list opens as fast with ten thousand rows as with a hundred.
 */
import { type HTMLAttributes, type ReactNode, useMemo, useRef } from "react";
import { ROOM, useDrawnIndices } from "./drawn-indices";
import "./drawn-rows.css";

interface DrawnRowsProps<Item> extends Omit<HTMLAttributes<HTMLUListElement>, "children" | "className"> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** The height of most rows, as a CSS length. */
  rowHeight: string;
  /** The key of the row that the keyboard goes to. It is drawn wherever the list is scrolled to. */
  held?: string | null;
  /** The same for the one that is open. */
  open?: string | null;
  /** Answers an `<li>` with this key. */
  children: (item: Item, key: string, index: number) => ReactNode;
}

export function DrawnRows<Item>(props: DrawnRowsProps<Item>) {
  const { items, keyOf, rowHeight, held = null, open = null, children, ...list } = props;
  const keys = useMemo(() => items.map(keyOf), [items, keyOf]);
  const place = useRef<HTMLUListElement>(null);
  const { indices, roomFor } = useDrawnIndices(place, keys, [held, open]);

  const pieces: ReactNode[] = [];
  let next = 0;
  const leaveRoom = (end: number) => {
    if (end === next) return;
    const height = roomFor?.(next, end) ?? `calc(${end - next} * ${rowHeight})`;
    // Another piece for each place: rows that were moved past it would lose the focus.
    const key = `room before ${keys[end] ?? "the end"}`;
    pieces.push(<li key={key} className={ROOM} style={{ height }} aria-hidden />);
  };
  for (const index of indices) {
    const [item, key] = [items[index], keys[index]];
    if (item === undefined || key === undefined) continue;
    leaveRoom(index);
    pieces.push(children(item, key, index));
    next = index + 1;
  }
  leaveRoom(keys.length);
  return (
    <ul {...list} ref={place} className="drawn-rows">
      {pieces}
    </ul>
  );
}
