/** The order of a list stays while somebody points at it, or a press would get the neighbour of what it was meant for. */
import { type HTMLAttributes, type ReactElement, type ReactNode, useMemo, useState } from "react";
import { usePointing } from "./use-pointing";

/** `pointing` is for the element around the rows. */
export function useStillOrder<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const { isPointing, pointing } = usePointing();
  const [order, setOrder] = useState<readonly string[] | null>(null);
  if (isPointing !== (order !== null)) setOrder(isPointing ? items.map(keyOf) : null);
  const shown = useMemo(() => {
    if (!order) return items;
    // What is new stands where it belongs, and the others keep their order around it.
    const places = new Map(order.map((key, place) => [key, place]));
    const placeOf = (item: Item) => places.get(keyOf(item)) ?? -1;
    const known = items.filter((item) => placeOf(item) >= 0);
    const kept = known.sort((one, other) => placeOf(one) - placeOf(other)).values();
    return items.map((item) => (placeOf(item) < 0 ? item : (kept.next().value ?? item)));
  }, [items, keyOf, order]);
  return { items: shown, pointing };
}

interface StillListProps extends HTMLAttributes<HTMLUListElement> {
  /** What stands in the rows, each with its key. */
  children: readonly ReactElement[];
  /** Stands there in place of no rows. */
  empty?: ReactNode;
}

const keyOf = ({ key }: ReactElement) => key ?? "";

export function StillList({ children, empty, ...list }: StillListProps) {
  const { items, pointing } = useStillOrder(children, keyOf);
  if (items.length === 0 && empty) return empty;
  return (
    <ul {...list} {...pointing}>
      {items.map((item) => (
        <li key={item.key}>{item}</li>
      ))}
    </ul>
  );
}
