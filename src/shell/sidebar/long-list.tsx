import type { ReactNode } from "react";
import { DrawnRows } from "../../application/ui/lists/drawn-rows";

interface LongListProps {
  ids: readonly string[];
  /** Answers a list item with the id as its key. */
  row: (id: string) => ReactNode;
}

const same = (id: string) => id;

/** Conversations, of which there may be thousands. */
export function LongList({ ids, row }: LongListProps) {
  return (
    <DrawnRows items={ids} keyOf={same} rowHeight="var(--row-talk)">
      {row}
    </DrawnRows>
  );
}
