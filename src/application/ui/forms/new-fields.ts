import type { MouseEvent } from "react";
import { flushSync } from "react-dom";
import { stopsIn } from "../keys/focus-stops";

const FIELD = ".input:not(.emoji), .select";

/** For a button that adds something to fill in: whoever presses it goes on in what has appeared. */
export function intoNewFields(add: () => void) {
  return ({ currentTarget }: MouseEvent<HTMLElement>): void => {
    const around = currentTarget.closest<HTMLElement>('form, [role="dialog"], main') ?? document.body;
    const known = new Set(around.querySelectorAll("*"));
    flushSync(add);
    const fresh = stopsIn(around).filter((stop) => !known.has(stop));
    // An emoji or a colour may stand before the words, and the older rows may have got buttons of their own with it.
    const next = fresh.find((stop) => stop.matches(FIELD)) ?? fresh[0];
    if (next instanceof HTMLInputElement) holdBackEnter(next);
    next?.focus();
  };
}

/** Pressed once more, the key that has added the field would send the whole form. */
function holdBackEnter(field: HTMLInputElement): void {
  const { value: given } = field;
  field.addEventListener("keydown", (event) => {
    if (event.key === "Enter" && field.value === given) event.preventDefault();
  });
}
