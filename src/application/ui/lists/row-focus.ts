/**
 * Moves the focus through the rows of a long list: by the arrow keys, Home, End and the first letters of a name. Tab leads
 * through the controls of a row and then out of the list, or nobody would ever come to its end.
 */
import { type KeyboardEvent, useState } from "react";
import { flushSync } from "react-dom";
import { FOCUSABLE_SELECTOR, isEditableTarget } from "../keys/focus-stops";
import { createSpelling, rowAfterKey, rowSpelled } from "./row-steps";

interface FocusRows<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  nameOf: (item: Item) => string;
}

export function useRowFocus<Item>({ items, keyOf, nameOf }: FocusRows<Item>) {
  const [held, setHeld] = useState<string | null>(null);
  const [spell] = useState(createSpelling);
  const placeOf = (key: string | undefined) => items.findIndex((item) => keyOf(item) === key);

  /** Letters stay with the list, whether it has such a row or not. A space before any presses the button that has the focus. */
  const nextRow = (key: string, at: number): number | null => {
    const stepped = rowAfterKey(key, at, items.length);
    if (stepped !== null || key.length > 1) return stepped;
    const letters = spell(key);
    return letters.trim() ? (rowSpelled(items.map(nameOf), at, letters.trimStart()) ?? at) : null;
  };

  return {
    /** Where the keys lead to. It must be drawn before it can take the focus. */
    held,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const { currentTarget: list, target, key } = event;
      const row = rowAround(target, list);
      const isTaken = event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey;
      if (!row || isTaken || isEditableTarget(target)) return;
      if (key === "Tab") return leaveBy(event.shiftKey ? "start" : "end", list, row);
      const next = items[nextRow(key, placeOf(row.dataset.row)) ?? -1];
      if (next === undefined) return;
      event.preventDefault();
      const column = controlsIn(row).indexOf(document.activeElement ?? row);
      flushSync(() => setHeld(keyOf(next)));
      focusRow(list, keyOf(next), Math.max(0, column));
    },
  };
}

/** Null for what a row has opened elsewhere on the page, whose events arrive here too. */
function rowAround(target: EventTarget, list: HTMLElement): HTMLElement | null {
  if (!(target instanceof Element) || !list.contains(target)) return null;
  return target.closest<HTMLElement>("[data-row]");
}

function controlsIn(part: HTMLElement): Element[] {
  return [...part.querySelectorAll(FOCUSABLE_SELECTOR)];
}

/** In the same column as before. A row without controls takes the focus itself. */
function focusRow(list: HTMLElement, key: string, column = 0): void {
  const row = list.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`);
  if (!row) return;
  const controls = controlsIn(row);
  const control = controls[column] ?? controls.at(-1) ?? row;
  if (control instanceof HTMLElement) control.focus({ preventScroll: true });
  row.scrollIntoView({ block: "nearest" });
}

/** The browser's own step goes on from the end of the list. */
function leaveBy(side: "start" | "end", list: HTMLElement, row: HTMLElement): void {
  const edge = side === "start" ? 0 : -1;
  if (controlsIn(row).at(edge) !== document.activeElement) return;
  const outermost = controlsIn(list).at(edge);
  if (outermost instanceof HTMLElement) outermost.focus({ preventScroll: true });
}
