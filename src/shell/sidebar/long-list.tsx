/**
 * A list that may have thousands of rows. It draws as many as the user has scrolled to, so that opening it costs the
 * same for ten conversations as for five thousand.
 */
import { createContext, type ReactNode, useCallback, useContext, useState } from "react";
import { scrollPositionOf } from "./scroll-positions";
import "./long-list.css";

const STEP = 30;
const LOWEST_ROW = 32;

/** What the scrolled list around shows, by which it finds back to where it was. */
export const ListPlace = createContext("");

interface LongListProps {
  ids: readonly string[];
  row: (id: string) => ReactNode;
}

export function LongList({ ids, row }: LongListProps) {
  const place = useContext(ListPlace);
  const [count, setCount] = useState(() => STEP + Math.ceil(scrollPositionOf(place) / LOWEST_ROW));
  const watchEnd = useCallback((end: HTMLElement | null) => {
    if (!end) return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setCount((before) => before + STEP),
      { rootMargin: "800px" },
    );
    observer.observe(end);
    return () => observer.disconnect();
  }, []);
  return (
    <ul className="plain-list long-list">
      {ids.slice(0, count).map(row)}
      {/* A new end for each step: the old one may still be in sight. */}
      {count < ids.length && <li key={`end ${count}`} ref={watchEnd} aria-hidden />}
    </ul>
  );
}
