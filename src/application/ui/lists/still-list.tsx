/**
 * A list that keeps still while somebody points at it. Its order stays, what others have settled stays in its place and
 * says so, and what is new waits until the pointer has left.
 */
import {
  type HTMLAttributes,
  type LiHTMLAttributes,
  type ReactElement,
  type ReactNode,
  useId,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import { beginHolding, type HeldRows, holdRows } from "./held-rows";
import { followPointing, isOwnChange, isPointedAt } from "./pointing";
import "./still-list.css";

interface StillOptions<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** What the list answers to, such as the words that are searched for. With another one it begins anew. */
  subject?: string;
  /** More rows below the last one are in nobody's way. */
  growsAtEnd?: boolean;
  /** Its rows are moved by hand, and go where they are moved to. */
  isArranged?: boolean;
}

interface StillRows<Item> {
  items: readonly Item[];
  /** The keys of those that are only left for their place. */
  gone: ReadonlySet<string>;
  /** For the element around the rows. Each of them has its key in `data-row`. */
  place: { "data-still": string };
}

const NONE: ReadonlySet<string> = new Set();

export function useStillRows<Item>(options: StillOptions<Item>): StillRows<Item> {
  const { items, keyOf, subject = "", growsAtEnd = false, isArranged = false } = options;
  const id = useId();
  const isStill = useSyncExternalStore(followPointing, () => !isArranged && isPointedAt(id));
  const now = useMemo(
    () => (isStill ? new Map(items.map((item) => [keyOf(item), item])) : null),
    [isStill, items, keyOf],
  );
  const [held, setHeld] = useState<HeldRows<Item> | null>(null);
  const next = now && heldNow(held, subject, now, growsAtEnd);
  if (next !== held) setHeld(next);
  const shown = useMemo(() => {
    if (!now || !next) return { items, gone: NONE };
    const gone = next.rows.map(([key]) => key).filter((key) => !now.has(key));
    return { items: next.rows.map(([key, item]) => now.get(key) ?? item), gone: new Set(gone) };
  }, [now, next, items]);
  return { ...shown, place: { "data-still": id } };
}

function heldNow<Item>(
  held: HeldRows<Item> | null,
  subject: string,
  now: ReadonlyMap<string, Item>,
  growsAtEnd: boolean,
): HeldRows<Item> {
  if (held?.subject !== subject) return beginHolding(subject, now);
  const isUnchanged = held.keys.length === now.size && held.keys.every((key) => now.has(key));
  return isUnchanged ? held : holdRows(held, now, { isOwnChange, growsAtEnd });
}

interface StillRowProps extends LiHTMLAttributes<HTMLLIElement> {
  id: string;
  /** What has become of it, once it is only left for its place. */
  past?: ReactNode;
}

export function StillRow({ id, past, children, ...row }: StillRowProps) {
  if (!past)
    return (
      <li {...row} data-row={id}>
        {children}
      </li>
    );
  return (
    <li {...row} data-row={id} className="still-list-past">
      <div inert>{children}</div>
      <p role="status">
        <span>{past}</span>
      </p>
    </li>
  );
}

export const PAST = "Not here any more";

interface StillListProps extends HTMLAttributes<HTMLUListElement> {
  /** What stands in the rows, each with its key. */
  children: readonly ReactElement[];
  past?: (key: string) => ReactNode;
  /** Stands there in place of no rows. */
  empty?: ReactNode;
}

const keyOf = ({ key }: ReactElement) => key ?? "";

export function StillList({ children, past = () => PAST, empty, ...list }: StillListProps) {
  const { items, gone, place } = useStillRows({ items: children, keyOf });
  if (items.length === 0 && empty) return empty;
  return (
    <ul {...list} {...place}>
      {items.map((item) => {
        const key = keyOf(item);
        return (
          <StillRow key={key} id={key} past={gone.has(key) && past(key)}>
            {item}
          </StillRow>
        );
      })}
    </ul>
  );
}
