/**
 * Rows of people, of which there may be thousands. They stand in blocks, and only the blocks near the visible part of
 * the panel are drawn; the others keep their room.
 */
import { type ReactNode, useCallback, useState } from "react";

const ROWS_IN_BLOCK = 20;

interface LongRowsProps<Item> {
  items: readonly Item[];
  /** Answers a row with a key and the height of `--row-person`. */
  row: (item: Item) => ReactNode;
}

export function LongRows<Item>({ items, row }: LongRowsProps<Item>) {
  const starts = Array.from(
    { length: Math.ceil(items.length / ROWS_IN_BLOCK) },
    (_, at) => at * ROWS_IN_BLOCK,
  );
  return starts.map((start) => (
    <Block key={start} isFirst={start === 0} items={items.slice(start, start + ROWS_IN_BLOCK)} row={row} />
  ));
}

function Block<Item>({ isFirst, items, row }: LongRowsProps<Item> & { isFirst: boolean }) {
  // Without waiting for the first look at where it stands, so that an opened panel isn't empty for a moment.
  const [isNear, setNear] = useState(isFirst);
  const watch = useCallback((block: HTMLDivElement) => {
    const observer = new IntersectionObserver(([entry]) => entry && setNear(entry.isIntersecting), {
      root: block.closest(".panel-body"),
      rootMargin: "900px 0px",
    });
    observer.observe(block);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={watch} style={{ height: `calc(${items.length} * var(--row-person))` }}>
      {isNear && items.map(row)}
    </div>
  );
}
