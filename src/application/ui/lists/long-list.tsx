/**
 * A list that may have thousands of rows, as one or in groups with headings. It scrolls with what is around it. The arrow
 * keys, Home, End and the letters of a name lead to every row, also to those that aren't drawn.
 */
import { memo, type ReactNode, useMemo } from "react";
import { DrawnRows } from "./drawn-rows";
import { useRowFocus } from "./row-focus";
import { useStillOrder } from "./still-list";

interface RowsOf<Item> {
  keyOf: (item: Item) => string;
  /** By its first letters, typed one after the other, somebody comes to the row. */
  nameOf: (item: Item) => string;
  row: (item: Item) => ReactNode;
  /** Of most rows, as a CSS length. */
  rowHeight?: string;
  /** The key of the row whose page is open. It can be scrolled to from anywhere. */
  open?: string | null;
}

export interface LongListProps<Item> extends RowsOf<Item> {
  label: string;
  items: readonly Item[];
  /** More are still to come. */
  isPart?: boolean;
  /** Its rows are moved by hand, and go where they are moved to. */
  isArranged?: boolean;
}

export function LongList<Item>({ label, keyOf, nameOf, isArranged, ...rows }: LongListProps<Item>) {
  const still = useStillOrder(rows.items, keyOf);
  const items = isArranged ? rows.items : still.items;
  const { held, ...focus } = useRowFocus({ items, keyOf, nameOf });
  const list = { "aria-label": label, ...focus, ...still.pointing };
  return <Rows {...rows} {...{ items, keyOf, held, list }} />;
}

export interface RowGroup<Item> {
  key: string;
  /** The group's name. */
  label: string;
  heading: ReactNode;
  items: readonly Item[];
}

interface GroupedListProps<Item> extends RowsOf<Item> {
  groups: readonly RowGroup<Item>[];
}

export function GroupedList<Item>({ groups, keyOf, nameOf, ...rows }: GroupedListProps<Item>) {
  const items = useMemo(() => groups.flatMap((group) => group.items), [groups]);
  const { held, ...focus } = useRowFocus({ items, keyOf, nameOf });
  return (
    <div {...focus}>
      {groups.map((group) => (
        <section key={group.key} aria-label={group.label}>
          {group.heading}
          <Rows {...rows} items={group.items} keyOf={keyOf} held={held} />
        </section>
      ))}
    </div>
  );
}

interface RowsProps<Item>
  extends Omit<RowsOf<Item>, "nameOf">,
    Pick<LongListProps<Item>, "items" | "isPart"> {
  held: string | null;
  /** What else the list itself carries. */
  list?: React.HTMLAttributes<HTMLUListElement>;
}

function Rows<Item>(props: RowsProps<Item>) {
  const { items, keyOf, row, rowHeight = "var(--row-person)", open, isPart = false } = props;
  const { held, list } = props;
  const count = isPart ? UNKNOWN : items.length;
  return (
    <DrawnRows {...list} {...{ items, keyOf, rowHeight, held, open }}>
      {(item, key, index) => (
        <Row key={key} id={key} item={item} draw={row} place={index + 1} count={count} />
      )}
    </DrawnRows>
  );
}

/** To those who listen. */
const UNKNOWN = -1;

interface RowProps<Item> {
  id: string;
  item: Item;
  draw: (item: Item) => ReactNode;
  place: number;
  count: number;
}

/** Scrolling draws only the rows that come into sight. */
const Row = memo(function Row<Item>({ id, item, draw, place, count }: RowProps<Item>) {
  return (
    <li tabIndex={-1} data-row={id} aria-posinset={place} aria-setsize={count}>
      {draw(item)}
    </li>
  );
}) as <Item>(props: RowProps<Item>) => ReactNode;
