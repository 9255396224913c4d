/**
 * The keys of a grid of buttons: Tab leads to one of them, and the arrow keys on from there. Where the grid ends, they go on
 * to the search field or the grid that stands above or below it.
 */
import { type KeyboardEvent, useState } from "react";
import { flushSync } from "react-dom";
import { areaAround } from "../application/ui/keys/focus-stops";
import { isRightToLeft } from "../application/ui/viewport";
import type { GridPlace, GridStep } from "./grid-layout";

const STEPS: Readonly<Record<string, GridStep>> = {
  ArrowRight: "next",
  ArrowLeft: "previous",
  ArrowDown: "down",
  ArrowUp: "up",
};
const ENTRY = "[data-entry]";

interface GridKeysOptions {
  /** How many buttons each section has. */
  counts: readonly number[];
  /** Where a step leads; null at the ends. */
  beside: (from: GridPlace, step: GridStep, grid: HTMLElement) => GridPlace | null;
  /** Draws the button, and brings it into sight. Otherwise the browser does. */
  show?: (place: GridPlace) => void;
}

export function useGridKeys({ counts, beside, show }: GridKeysOptions) {
  const [active, setActive] = useState<GridPlace>({ section: 0, index: 0 });
  const isThere = active.index < (counts[active.section] ?? 0);
  /** The button that the Tab key leads to. */
  const entry = isThere ? active : { section: counts.findIndex((count) => count > 0), index: 0 };
  return {
    entry,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { key, target, currentTarget: grid } = event;
      const step = STEPS[isRightToLeft() ? mirrored(key) : key];
      const place = grid.querySelector(ENTRY)?.parentElement;
      if (!step || !(target instanceof Node) || !place?.contains(target)) return;
      event.preventDefault();
      const next = beside(entry, step, grid);
      if (!next) return leave(step, grid);
      flushSync(() => {
        setActive(next);
        show?.(next);
      });
      grid.querySelector<HTMLElement>(ENTRY)?.focus({ preventScroll: show !== undefined });
    },
    /** What makes a button one of the grid's. */
    cell(section: number, index: number) {
      const isEntry = section === entry.section && index === entry.index;
      return {
        tabIndex: isEntry ? 0 : -1,
        "data-entry": isEntry || undefined,
        onFocus: () => setActive({ section, index }),
      };
    },
  };
}

function mirrored(key: string): string {
  return { ArrowRight: "ArrowLeft", ArrowLeft: "ArrowRight" }[key] ?? key;
}

/** For the search field above a grid. */
export function stepIntoGrid(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "ArrowDown") return;
  event.preventDefault();
  leave("down", event.currentTarget);
}

function leave(step: GridStep, from: HTMLElement): void {
  const isOnSide = (part: HTMLElement) => {
    const place = from.compareDocumentPosition(part);
    const side = step === "down" ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING;
    return !from.contains(part) && (place & side) !== 0;
  };
  const parts = areaAround(from)?.querySelectorAll<HTMLElement>(`input[type="search"], ${ENTRY}`) ?? [];
  const beside = [...parts].filter(isOnSide);
  if (step !== "next") beside.at(step === "down" ? 0 : -1)?.focus();
}
