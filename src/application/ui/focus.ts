/** Keyboard focus stays inside the top-most overlay and returns to where it came from. */
import { type RefObject, useEffect } from "react";

export const FOCUSABLE_SELECTOR =
  'button:not(:disabled), [href], input:not(:disabled), textarea:not(:disabled), select:not(:disabled), [tabindex]:not([tabindex="-1"])';

/** The containers of the active traps, the latest last: only that one handles Tab and Escape. */
export const dialogFocusStack: HTMLElement[] = [];

/** Closes each open chain of menus. A dialog calls them when it opens: a menu would lie over it and take its keys. */
export const openMenus = new Set<() => void>();

/** What had the focus before it last moved. */
let leftLast: EventTarget | null = null;
/** Where the focus is, or was when its element went away: a range stays in its place. */
const lastPlace = document.createRange();
document.addEventListener("focusin", ({ relatedTarget, target }) => {
  leftLast = relatedTarget;
  if (!(target instanceof Element)) return;
  lastPlace.setStartBefore(target);
  lastPlace.collapse(true);
});

function focusableIn(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest("[inert]"),
  );
}

/** With `wrap` every Tab is answered here, one step at a time; without it only at the two ends. */
export function useFocusTrap(
  containerRef: RefObject<HTMLElement | null>,
  active: boolean,
  wrap = false,
): void {
  useEffect(() => {
    const container = containerRef.current;
    if (!active || !container) return;
    // A field with `autoFocus` has taken the focus by now.
    const previous = container.contains(document.activeElement) ? leftLast : document.activeElement;
    dialogFocusStack.push(container);
    const reachable = focusableIn(container);
    const first = reachable.find((element) => element.hasAttribute("data-autofocus")) ?? reachable[0];
    (first ?? container).focus({ preventScroll: true });

    const keepInside = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || dialogFocusStack.at(-1) !== container) return;
      const focused = document.activeElement;
      if (!container.contains(focused) && focused?.closest(".menu")) return;
      // From the container itself, a step back would reach the page behind it.
      const inside = focused !== container && container.contains(focused);
      const stops = focusableIn(container);
      const isLost = focused === document.body && container.contains(lastPlace.startContainer);
      const target =
        (isLost && stopBeside(lastPlace, stops, event.shiftKey)) ||
        nextStop(stops, focused, event.shiftKey, wrap, inside);
      if (target || wrap || stops.length === 0) event.preventDefault();
      target?.focus();
    };
    document.addEventListener("keydown", keepInside);
    return () => {
      document.removeEventListener("keydown", keepInside);
      // Nothing has the focus when the overlays above this one went away together with it.
      const mayReturn = dialogFocusStack.at(-1) === container || document.activeElement === document.body;
      dialogFocusStack.splice(dialogFocusStack.lastIndexOf(container), 1);
      if (mayReturn && previous instanceof HTMLElement && previous.isConnected) {
        previous.focus({ preventScroll: true });
      }
    };
  }, [containerRef, active, wrap]);
}

function stopBeside(place: Range, stops: HTMLElement[], backwards: boolean): HTMLElement | undefined {
  const isBefore = (stop: HTMLElement) => place.comparePoint(stop, 0) < 0;
  return backwards ? stops.findLast(isBefore) : stops.find((stop) => !isBefore(stop));
}

/** Where Tab goes next; undefined leaves the step to the browser. */
function nextStop(
  stops: HTMLElement[],
  focused: Element | null,
  backwards: boolean,
  wrap: boolean,
  inside: boolean,
): HTMLElement | undefined {
  const index = focused instanceof HTMLElement ? stops.indexOf(focused) : -1;
  const end = backwards ? stops.at(-1) : stops[0];
  if (wrap) return index < 0 ? end : stops.at((index + (backwards ? -1 : 1)) % stops.length);
  const atEdge = focused === (backwards ? stops[0] : stops.at(-1));
  return atEdge || !inside ? end : undefined;
}

/** Whether keys typed at this element are text for a field. */
export function isEditableTarget(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest('input, textarea, select, [contenteditable]:not([contenteditable="false"])') !== null
  );
}
