/** The order of a list stays while somebody points at it, or a press would get the neighbour of what it was meant for. */
import { type HTMLAttributes, type ReactElement, type ReactNode, useMemo, useState } from "react";

/** `pointing` is for the element around the rows. */
export function useStillOrder<Item>(items: readonly Item[], keyOf: (item: Item) => string) {
  const [order, setOrder] = useState<readonly string[] | null>(null);
  const shown = useMemo(() => {
    if (!order) return items;
    const places = new Map(order.map((key, place) => [key, place]));
    // What is new comes last.
    const placeOf = (item: Item) => places.get(keyOf(item)) ?? order.length;
    return items.toSorted((one, other) => placeOf(one) - placeOf(other));
  }, [items, keyOf, order]);
  const letGo = () => setOrder(null);
  const pointing = {
    onPointerEnter: () => setOrder(items.map(keyOf)),
    onPointerLeave: letGo,
    onClick: letGo,
  };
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
