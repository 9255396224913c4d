/**
 * Keeps the reader's place in a timeline. The browser's own scroll anchoring does most of it, since only the browser can
 * shift content under a running wheel or finger without disturbing it. The script moves the view in three cases: to
 * follow the newest message, when rows come above a view at the very top, where the browser doesn't anchor, and to jump
 * to a message.
 */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { dialogFocusStack } from "../../application/ui/keys/focus";
import { areaAround } from "../../application/ui/keys/focus-stops";
import { useReducedMotion } from "../../people/look/motion";

/** Whoever is this near to the end follows it. */
const STICK_TO_BOTTOM_PX = 120;
const READER_EVENTS = ["wheel", "touchstart", "pointerdown", "keydown"] as const;
/** As browsers turn them: some lines stay in sight. */
const PAGE = 7 / 8;

interface ScrollEntry {
  message: { id: string; outgoing: boolean; status: string };
}

interface ScrollAnchorOptions {
  entries: readonly ScrollEntry[];
  /** The entries end before the newest message. */
  detached: boolean;
  onReading?: (isAtLatest: boolean) => void;
}

export interface ScrollAnchor {
  scroller: RefObject<HTMLDivElement | null>;
  /** False while there is no place to keep. */
  onScroll: () => boolean;
  /** The reader is further up. */
  away: boolean;
  /** How many messages of others have arrived below since. */
  unseen: number;
  latest: () => void;
  jumpTo: (row: HTMLElement) => void;
}

const pixelsBelow = (box: HTMLElement) => box.scrollHeight - box.scrollTop - box.clientHeight;
const topOf = (element: Element) => element.getBoundingClientRect().top;
const middleOf = (element: Element) => topOf(element) + element.clientHeight / 2;
const scrollToEnd = (box: HTMLElement, behavior: ScrollBehavior) =>
  box.scrollTo({ top: box.scrollHeight, behavior });

/** Where the box must stand for the row to be in its middle, or to begin at its top if there is no room for all of it. */
function centringTop(box: HTMLElement, row: Element): number {
  const wanted = box.scrollTop + Math.min(middleOf(row) - middleOf(box), topOf(row) - topOf(box));
  return Math.max(0, Math.min(wanted, box.scrollHeight - box.clientHeight));
}

export function useScrollAnchor({ entries, detached, onReading }: ScrollAnchorOptions): ScrollAnchor {
  const scroller = useRef<HTMLDivElement>(null);
  const initialised = useRef(false);
  const previous = useRef(entries);
  /** A smooth scroll to the end is under way. */
  const following = useRef(false);
  const place = useRef({ below: 0, atBottom: true, scrollTop: 0, topRow: null as Element | null, top: 0 });
  /** Where a jump has led to: it stays in the middle until the reader scrolls, touches or writes. */
  const target = useRef<{ row: Element; hasArrived: boolean } | null>(null);
  const [away, setAway] = useState(false);
  const [unseen, setUnseen] = useState(0);
  const motion = useReducedMotion() ? "instant" : "smooth";

  const capture = (): boolean => {
    const box = scroller.current;
    if (!box || !initialised.current) return false;
    // The second row: the first may lose its day line and its head to the page that comes above it.
    const [first = null, topRow = first] = box.scrollTop < 1 ? box.querySelectorAll(".message-row") : [];
    const below = pixelsBelow(box);
    const atBottom = below < STICK_TO_BOTTOM_PX;
    const { scrollTop } = box;
    place.current = { below, atBottom, scrollTop, topRow, top: topRow ? topOf(topRow) : 0 };
    if (below <= 1) following.current = false;
    setAway(!atBottom);
    if (atBottom) setUnseen(0);
    onReading?.(atBottom && !detached);
    return true;
  };

  const settle = useEffectEvent(() => {
    const box = scroller.current;
    const arrived = arrivedSince(previous.current, entries);
    const isWritten = hasWritten(previous.current, entries);
    previous.current = entries;
    if (!box) return;
    const { atBottom, topRow, top } = place.current;
    // Whoever was led to a message at the end follows what comes after it.
    const isFollowedOn = arrived > 0 && atBottom && target.current?.hasArrived;
    if (isWritten || isFollowedOn) target.current = null;
    const isHeld = following.current || target.current !== null;
    if (!initialised.current || isWritten || (atBottom && !detached && !isHeld)) {
      scrollToEnd(box, "instant");
    } else {
      if (topRow?.isConnected && !following.current) box.scrollTop += topOf(topRow) - top;
      if (arrived > 0) setUnseen((count) => count + arrived);
    }
    initialised.current = true;
    capture();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what moves the rows
  useLayoutEffect(() => settle(), [entries, detached]);

  const onResize = useEffectEvent(() => {
    const box = scroller.current;
    if (!box || !initialised.current) return;
    if (target.current) {
      if (target.current.hasArrived) box.scrollTop = centringTop(box, target.current.row);
    } else if (pixelsBelow(box) > place.current.below + 1) {
      // What grew above the view was settled by the browser; this grew within the view or below it.
      if (following.current) scrollToEnd(box, "smooth");
      else if (place.current.atBottom) scrollToEnd(box, "instant");
    }
    capture();
  });

  const onScroll = (): boolean => {
    const box = scroller.current;
    // Scrolling is heard before new sizes are. Whoever has more below without having gone up hasn't scrolled away: a card
    // came under the newest message, or a panel beside the timeline, which wraps the lines anew.
    const hasGrown =
      box && box.scrollTop >= place.current.scrollTop && pixelsBelow(box) > place.current.below + 1;
    if (hasGrown) onResize();
    return capture();
  };

  const onScrollEnd = useEffectEvent(() => {
    const box = scroller.current;
    if (target.current) {
      target.current.hasArrived = true;
      onResize();
    } else if (box && following.current && pixelsBelow(box) > 1) scrollToEnd(box, "smooth");
  });

  useEffect(() => {
    const box = scroller.current;
    if (!box) return;
    const release = () => {
      target.current = null;
      following.current = false;
    };
    const resized = new ResizeObserver(() => onResize());
    for (const element of [box, ...box.children]) resized.observe(element);
    const listening = new AbortController();
    const { signal } = listening;
    const turnPage = (event: KeyboardEvent) => {
      const pages = pagesAsked(event);
      if (pages === 0) return;
      event.preventDefault();
      release();
      box.scrollBy({ top: pages * PAGE * box.clientHeight });
    };
    areaAround(box)?.addEventListener("keydown", turnPage, { signal });
    for (const name of READER_EVENTS) box.addEventListener(name, release, { passive: true, signal });
    box.addEventListener("scrollend", () => onScrollEnd(), { signal });
    return () => {
      resized.disconnect();
      listening.abort();
    };
  }, []);

  const latest = () => {
    const box = scroller.current;
    if (!box) return;
    target.current = null;
    following.current = motion === "smooth" && pixelsBelow(box) > 1;
    scrollToEnd(box, motion);
  };

  const jumpTo = (row: HTMLElement) => {
    const box = scroller.current;
    if (!box) return;
    const top = centringTop(box, row);
    following.current = false;
    target.current = { row, hasArrived: motion === "instant" || Math.abs(top - box.scrollTop) < 1 };
    box.scrollTo({ top, behavior: motion });
    if (!isBusy()) row.focus({ preventScroll: true });
  };

  return { scroller, onScroll, away, unseen, latest, jumpTo };
}

/** Whoever was led here may have begun a message by now, or opened something above it, and goes on with that. */
function isBusy(): boolean {
  const { activeElement } = document;
  const isWriting = activeElement instanceof HTMLTextAreaElement && activeElement.value !== "";
  return isWriting || dialogFocusStack.length > 0;
}

/** A text field keeps these keys for itself, also where its text has nothing to scroll: then they mean the timeline beside it. */
function pagesAsked({ key, shiftKey, target: field }: KeyboardEvent): number {
  const isWhole = field instanceof HTMLTextAreaElement && field.scrollHeight <= field.clientHeight;
  return (isWhole && !shiftKey && { PageUp: -1, PageDown: 1 }[key]) || 0;
}

/** Whoever writes wants to see what they have written. */
function hasWritten(before: readonly ScrollEntry[], now: readonly ScrollEntry[]): boolean {
  const last = now.at(-1)?.message;
  return last?.status === "SENDING" && last.id !== before.at(-1)?.message.id;
}

/** How many messages of others stand after the last one that was there. */
function arrivedSince(before: readonly ScrollEntry[], now: readonly ScrollEntry[]): number {
  const last = before.at(-1)?.message.id;
  const place = now.findLastIndex(({ message }) => message.id === last);
  if (place < 0) return 0;
  const wasThere = (id: string) => before.some(({ message }) => message.id === id);
  return now.slice(place + 1).filter(({ message }) => !message.outgoing && !wasThere(message.id)).length;
}
