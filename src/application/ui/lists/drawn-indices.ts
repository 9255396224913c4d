/** Which rows of a long list are drawn: those near the part in sight, and those that the keyboard is at. */
import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { shallowEqual } from "../../state/engine-context";
import { type DrawnRow, topOf, useKeptPlace } from "./kept-place";
import { movedStretch, type Stretch } from "./moved-stretch";
import { RowHeights } from "./row-heights";

/** The class of what stands in place of other rows. */
export const ROOM = "drawn-rows-room";

/** How much is drawn above and below the part in sight. */
const MARGIN = 400;
/** Other rows are drawn after this many pixels, not with each of them. */
const STEP = 200;

interface Drawn extends Stretch {
  keys: readonly string[];
  /** The list's beginning is out of sight: the reader's place is one of its rows. */
  isScrolled: boolean;
  rowHeight: number;
}

interface DrawnIndices {
  indices: readonly number[];
  /** In pixels, for a stretch of rows that aren't drawn. Null until the list stands on the page. */
  roomFor: ((start: number, end: number) => number) | null;
}

export function useDrawnIndices(
  place: RefObject<HTMLElement | null>,
  keys: readonly string[],
  kept: readonly (string | null)[],
): DrawnIndices {
  const [heights] = useState(() => new RowHeights());
  const [drawn, setDrawn] = useState<Drawn | null>(null);
  const [focused, setFocused] = useState<string | null>(null);
  const scroller = useRef<HTMLElement | null>(null);
  const isScrolled = drawn?.isScrolled ?? false;
  const stretch = drawn && isScrolled && drawn.keys !== keys ? movedStretch(drawn, drawn.keys, keys) : drawn;
  const indices = indicesOf(stretch, keys, [...kept, focused]);
  const rows = () => rowsIn(place.current, indices, keys);

  const look = useEffectEvent((isScrolling = false) => {
    const list = place.current;
    if (!list) return;
    if (drawn) heights.learn(rows().map(({ key, element }) => [key, element.offsetHeight]));
    else heights.guess(list.offsetHeight / keys.length);
    const top = (scroller.current ? topOf(scroller.current) : 0) - topOf(list);
    const bottom = top + (scroller.current?.clientHeight || window.innerHeight);
    const near = heights.rowsWithin(
      keys,
      Math.floor(top / STEP) * STEP - MARGIN,
      Math.ceil(bottom / STEP) * STEP + MARGIN,
    );
    const next = { ...near, keys, isScrolled: top > 0, rowHeight: heights.usual };
    const draw = () => setDrawn((last) => (shallowEqual(last, next) ? last : next));
    const inSight = heights.rowsWithin(keys, top, bottom);
    const isDrawn = stretch && inSight.start >= stretch.start && inSight.end <= stretch.end;
    // Whoever scrolls fast must not see the room in place of the rows.
    if (isScrolling && !isDrawn) flushSync(draw);
    else draw();
  });
  const noteFocus = useEffectEvent((target: EventTarget | null) => {
    const row = rows().find(({ element }) => target instanceof Node && element.contains(target));
    setFocused(row?.key ?? null);
  });

  useLayoutEffect(() => {
    const list = place.current;
    if (!list) return;
    scroller.current = scrollerAround(list);
    let width = list.offsetWidth;
    const resized = new ResizeObserver(() => {
      if (list.offsetWidth !== width) heights.forget();
      width = list.offsetWidth;
      look();
    });
    look();
    for (const element of [list, scroller.current]) if (element) resized.observe(element);
    const listening = new AbortController();
    const { signal } = listening;
    const scrolled = scroller.current ?? window;
    scrolled.addEventListener("scroll", () => look(true), { passive: true, signal });
    list.addEventListener("focusin", ({ target }) => noteFocus(target), { signal });
    return () => {
      resized.disconnect();
      listening.abort();
    };
  }, [place, heights]);
  useKeptPlace({ scroller, isScrolled, rows, keys, stretch: drawn });

  return { indices, roomFor: drawn && ((start, end) => heights.between(keys, start, end)) };
}

function indicesOf(
  stretch: Stretch | null,
  keys: readonly string[],
  kept: readonly (string | null)[],
): number[] {
  const { start, end } = stretch ?? { start: 0, end: 0 };
  const length = Math.max(0, Math.min(end, keys.length) - start);
  const indices = new Set(Array.from({ length }, (_, at) => start + at));
  for (const key of kept) {
    const at = key === null ? -1 : keys.indexOf(key);
    if (at >= 0) indices.add(at);
  }
  return [...indices].sort((one, other) => one - other);
}

function rowsIn(list: HTMLElement | null, indices: readonly number[], keys: readonly string[]): DrawnRow[] {
  const elements = [...(list?.querySelectorAll<HTMLElement>(`:scope > :not(.${ROOM})`) ?? [])];
  // A row may draw nothing, and then nobody knows which it was.
  if (elements.length !== indices.length) return [];
  return elements.map((element, at) => ({ element, key: keys[indices[at] ?? 0] ?? "" }));
}

function scrollerAround(list: HTMLElement): HTMLElement | null {
  for (let around = list.parentElement; around; around = around.parentElement) {
    if (["auto", "scroll"].includes(getComputedStyle(around).overflowY)) return around;
  }
  return null;
}
