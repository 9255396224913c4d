import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import type { SearchRow } from "./search-rows";

/**
 * The arrow keys lead through the results, and Enter opens the one that they have led to. It stays that one when others
 * arrive above it. Pressed before there is any, Enter opens the first that comes.
 */
export function useActiveRow(
  rows: readonly SearchRow[],
  isSearching: boolean,
  open: (row: SearchRow) => void,
) {
  const [chosen, choose] = useState<string | null>(null);
  const [isAwaited, setAwaited] = useState(false);
  const list = useRef<HTMLDivElement>(null);
  const active = Math.max(
    0,
    rows.findIndex(({ key }) => key === chosen),
  );
  const row = rows[active];
  const activeKey = row?.key;
  if (activeKey !== undefined && activeKey !== chosen) choose(activeKey);

  const move = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      choose(rows[Math.max(0, Math.min(rows.length - 1, active + step))]?.key ?? null);
    } else if (event.key === "Enter") {
      event.preventDefault();
      if (row) open(row);
      else setAwaited(isSearching);
    }
  };
  const openAwaited = useEffectEvent(() => {
    setAwaited(false);
    if (row) open(row);
  });
  const isThere = isAwaited && !isSearching;
  useEffect(() => {
    if (isThere) openAwaited();
  }, [isThere]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row has become the active one
  useEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }, [activeKey]);
  const toFirst = () => {
    choose(null);
    setAwaited(false);
  };
  return { activeKey, list, move, toFirst };
}
