/**
 * A long list of small buttons in titled sections. It opens as fast with thousands of them as with a few: only the rows
 * near the part in sight exist, and the one that has the focus.
 */
import {
  type CSSProperties,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useGridKeys } from "./grid-keys";
import {
  type GridPlace,
  type GridShape,
  type PlacedSection,
  placeBeside,
  placeSections,
  rowsWithin,
  TITLE_HEIGHT,
} from "./grid-layout";
import "./section-grid.css";

interface GridCell {
  key: string;
  label: string;
  face: ReactNode;
  pick: () => void;
}

export interface GridSection extends GridShape {
  id: string;
  /** Where the title says too little. */
  label?: string;
  /** Asked only for what is near the part in sight. */
  cells: (start: number, end: number) => GridCell[];
}

export function gridSection<Item>(
  frame: Omit<GridSection, "count" | "cells">,
  items: readonly Item[],
  cellOf: (item: Item) => GridCell,
): GridSection {
  return { ...frame, count: items.length, cells: (start, end) => items.slice(start, end).map(cellOf) };
}

export interface SectionGridHandle {
  scrollTo(sectionId: string): void;
}

interface SectionGridProps {
  sections: readonly GridSection[];
  /** Which section stands at the top now. */
  onSection?: (sectionId: string) => void;
  ref?: Ref<SectionGridHandle>;
}

/** The list is drawn again after this many pixels, not with each of them. */
const DRAW_STEP = 72;
const NEAR_TOP = 4;
/** Where nothing has a size. */
const USUAL_SIZE = { width: 352, height: 288 };

export function SectionGrid({ sections, onSection, ref }: SectionGridProps) {
  const list = useRef<HTMLDivElement>(null);
  const size = useSize(list);
  const [drawnTop, setDrawnTop] = useState(0);
  const [hasMoved, setMoved] = useState(false);
  const placed = useMemo(() => placeSections(sections, size.width), [sections, size.width]);

  const drawStepOf = (top: number) => Math.floor(top / DRAW_STEP) * DRAW_STEP;
  const showScrolled = () => {
    const top = list.current?.scrollTop ?? 0;
    setDrawnTop(drawStepOf(top));
    setMoved(true);
    const current = placed.findLastIndex((section) => section.top <= top + NEAR_TOP);
    const id = sections[current]?.id;
    if (id) onSection?.(id);
  };
  const show = (place: GridPlace) => {
    const section = placed[place.section];
    if (!list.current || !section) return;
    const { height } = section.cell;
    const top = section.rowsTop + Math.floor(place.index / section.columns) * height;
    const { scrollTop } = list.current;
    // Titles stay at the top while their section passes.
    const highest = top - TITLE_HEIGHT;
    const lowest = top + height - size.height;
    list.current.scrollTop = Math.min(Math.max(scrollTop, lowest), highest);
    setDrawnTop(drawStepOf(list.current.scrollTop));
  };
  const { entry, onKeyDown, cell } = useGridKeys({
    counts: placed.map(({ count }) => count),
    beside: (from, step) => placeBeside(placed, from, step),
    show,
  });
  useImperativeHandle(ref, () => ({
    scrollTo(sectionId) {
      const at = sections.findIndex(({ id }) => id === sectionId);
      if (list.current) list.current.scrollTop = placed[at]?.top ?? 0;
    },
  }));

  // It opens with what is in sight; who begins to scroll gets the rows beyond.
  const margin = hasMoved ? DRAW_STEP : 0;
  const from = drawnTop - margin;
  const to = size.height > 0 ? drawnTop + size.height + 2 * margin : from;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it
    <div ref={list} className="section-grid" onScroll={showScrolled} onKeyDown={onKeyDown}>
      {sections.map((section, at) => {
        const place = placed[at];
        if (!place) return null;
        return (
          <Section
            key={section.id}
            section={section}
            place={place}
            rows={rowsWithin(place, from, to)}
            entry={entry.section === at ? entry.index : null}
            keysOf={(index) => cell(at, index)}
          />
        );
      })}
    </div>
  );
}

interface SectionProps {
  section: GridSection;
  place: PlacedSection;
  rows: readonly number[];
  /** The button that the Tab key leads to. */
  entry: number | null;
  keysOf: (index: number) => object;
}

function Section({ section, place, rows, entry, keysOf }: SectionProps) {
  const { title, label = title ?? undefined, cells } = section;
  const { columns, cell, top, rowsTop, height } = place;
  const entryRow = entry === null ? null : Math.floor(entry / columns);
  const drawn = entryRow === null || rows.includes(entryRow) ? rows : [...rows, entryRow];
  return (
    <section
      aria-label={label}
      style={{ height, "--section-grid-cell": `${100 / columns}%` } as CSSProperties}
    >
      {title !== null && <h3 style={{ height: TITLE_HEIGHT }}>{title}</h3>}
      {drawn.map((row) => (
        <div
          key={row}
          style={{
            top: rowsTop - top + row * cell.height,
            height: cell.height,
          }}
        >
          {cells(row * columns, (row + 1) * columns).map(({ key, label, face, pick }, column) => (
            <button
              key={key}
              type="button"
              aria-label={label}
              title={label}
              onClick={pick}
              {...keysOf(row * columns + column)}
            >
              {face}
            </button>
          ))}
        </div>
      ))}
    </section>
  );
}

function useSize(list: { current: HTMLElement | null }): { width: number; height: number } {
  // At first nothing is drawn but the frame, which tells the size.
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const measure = () => {
      const { clientWidth, clientHeight } = element;
      const { width, height } = clientWidth > 0 ? { width: clientWidth, height: clientHeight } : USUAL_SIZE;
      setSize((last) => (last.width === width && last.height === height ? last : { width, height }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [list]);
  return size;
}
