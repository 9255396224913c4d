/**
 * Keeps what is read in its place while rows come and go above it. Browsers do so too, but not after a jump far down the
 * list, when the rows there had yet to be drawn.
 */
import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from "react";

/** One of them may move on its own, and is not followed. */
const ROWS_NOTED = 3;

export interface DrawnRow {
  key: string;
  element: HTMLElement;
}

interface KeptPlace {
  scroller: RefObject<HTMLElement | null>;
  /** The list's beginning is out of sight. */
  isScrolled: boolean;
  rows: () => readonly DrawnRow[];
  /** All rows, drawn or not. */
  keys: readonly string[];
  /** Another one whenever other rows are drawn. */
  stretch: unknown;
}

export const topOf = (element: Element) => element.getBoundingClientRect().top;

export function useKeptPlace({ scroller, isScrolled, rows, keys, stretch }: KeptPlace): void {
  const noted = useRef<ReadonlyMap<string, number>>(new Map());
  const note = useEffectEvent(() => {
    const edge = scroller.current && isScrolled ? topOf(scroller.current) : Number.POSITIVE_INFINITY;
    const tops = rows().map(({ key, element }) => [key, topOf(element)] as const);
    noted.current = new Map(tops.filter(([, top]) => top >= edge).slice(0, ROWS_NOTED));
  });
  const keep = useEffectEvent(() => {
    if (!scroller.current || noted.current.size === 0) return;
    const moves = rows().flatMap(({ key, element }) => {
      const before = noted.current.get(key);
      return before === undefined ? [] : [topOf(element) - before];
    });
    const move = moves.sort((one, other) => one - other)[Math.floor(moves.length / 2)];
    if (move) scroller.current.scrollTop += move;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows come and go with them
  useLayoutEffect(() => keep(), [keys]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: others are in sight then
  useLayoutEffect(() => note(), [stretch]);
  useLayoutEffect(() => {
    const element = scroller.current;
    const onScroll = () => note();
    element?.addEventListener("scroll", onScroll, { passive: true });
    return () => element?.removeEventListener("scroll", onScroll);
  }, [scroller]);
}
