/** Keyboard focus stays inside the top-most overlay and returns to where it came from. */
import { type RefObject, useEffect, useLayoutEffect } from "react";
import { stopsIn } from "./focus-stops";
import { heldElement, isFocusLost, rememberFocus } from "./held-focus";

/** The containers of the active traps, the latest last: only that one handles Tab and Escape. */
export const dialogFocusStack: HTMLElement[] = [];

/** Closes each open chain of menus. A dialog calls them when it opens: a menu would lie over it and take its keys. */
export const openMenus = new Set<() => void>();

/** With `wrap` every Tab is answered here, one step at a time; without it only at the two ends. */
export function useFocusTrap(
  containerRef: RefObject<HTMLElement | null>,
  active: boolean,
  wrap = false,
): void {
  useEffect(() => {
    const container = containerRef.current;
    if (!active || !container) return;
    const goBack = rememberFocus(container);
    dialogFocusStack.push(container);
    const reachable = stopsIn(container);
    const first = reachable.find((element) => element.hasAttribute("data-autofocus")) ?? reachable[0];
    (first ?? container).focus({ preventScroll: true });

    const keepInside = (event: KeyboardEvent) => {
      if (event.key !== "Tab" || dialogFocusStack.at(-1) !== container) return;
      const focused = document.activeElement;
      if (!container.contains(focused) && focused?.closest(".menu")) return;
      // From the container itself, a step back would reach the page behind it.
      const inside = focused !== container && container.contains(focused);
      // Such as a call that rings. It is reached after the dialog.
      const above = [...document.querySelectorAll<HTMLElement>("[data-above-dialogs]")].flatMap(stopsIn);
      const stops = [...stopsIn(container), ...above];
      const target = nextStop(stops, focused, event.shiftKey, wrap || above.length > 0, inside);
      if (target || wrap || stops.length === 0) event.preventDefault();
      target?.focus();
    };
    document.addEventListener("keydown", keepInside);
    return () => {
      document.removeEventListener("keydown", keepInside);
      // What has come in its place, or was clicked, may have the focus by now.
      const focused = document.activeElement;
      const mayReturn = isFocusLost() || container.contains(focused);
      dialogFocusStack.splice(dialogFocusStack.lastIndexOf(container), 1);
      if (mayReturn) goBack();
    };
  }, [containerRef, active, wrap]);
}

/**
 * Whoever closes a panel, or a form, goes on with the keys where they were when they opened it, or the one before it. What
 * a button shows and hides may have been open before them, and leads back to that one.
 */
export function useFocusReturn(opened: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = opened.current;
    const goBack = rememberFocus(element);
    return () => {
      if (!element?.contains(heldElement())) return;
      const toggle = document.querySelector<HTMLElement>(`[aria-controls="${element.id}"]`);
      toggle?.focus({ preventScroll: true });
      if (!toggle || document.activeElement !== toggle) goBack();
    };
  }, [opened]);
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
