/**
 * Keyboard focus stays inside the top-most overlay and returns to where it came from. Where a control goes away, browsers
 * go on from its place with the next Tab.
 */
import { type RefObject, useEffect, useLayoutEffect } from "react";
import { stopsIn } from "./focus-stops";

/** The containers of the active traps, the latest last: only that one handles Tab and Escape. */
export const dialogFocusStack: HTMLElement[] = [];

/** Closes each open chain of menus. A dialog calls them when it opens: a menu would lie over it and take its keys. */
export const openMenus = new Set<() => void>();

/** To be done once an overlay has closed and given the focus back. */
export const whenUncovered = new Set<(closed: HTMLElement) => void>();

// While a word is put together from several keys, they are for that alone. The field still gets them.
window.addEventListener("keydown", (event) => event.isComposing && event.stopImmediatePropagation(), {
  capture: true,
});

/** What had the focus before the element that has it now. */
let before: WeakRef<HTMLElement> | null = null;

document.addEventListener("focusout", ({ target }) => {
  if (!(target instanceof HTMLElement)) return;
  // The list of an opened choice has the focus at its options, and goes.
  const control = target.closest("select") ?? target;
  before = new WeakRef(control);
  if (control.matches(":disabled")) waitFor(control);
});

/** What its own press disables, for as long as that is under way, has the focus again after it. */
function waitFor(control: HTMLElement): void {
  const change = new MutationObserver(() => {
    if (control.matches(":disabled")) return;
    change.disconnect();
    if (document.activeElement === document.body) control.focus({ preventScroll: true });
  });
  change.observe(control, { attributeFilter: ["disabled"] });
  // By then they have gone on.
  document.addEventListener("focusin", () => change.disconnect(), { once: true });
}

/** Leads back from what has just opened to where the keys were. A field in it may have taken them by now. */
export function rememberFocus(opened: Element | null): () => void {
  const { activeElement } = document;
  const opener = opened?.contains(activeElement) ? before?.deref() : (activeElement as HTMLElement | null);
  if (!opener?.isConnected || opener === document.body) return () => {};
  const place = new Range();
  place.selectNode(opener);
  return () => {
    opener.focus({ preventScroll: true });
    if (document.activeElement === opener) return;
    // The tools of a message go when it loses the focus.
    const message = (place.startContainer as Element).closest<HTMLElement>("article[tabindex]");
    if (message) message.focus({ preventScroll: true });
    else goOnFrom(place);
    waitFor(opener);
  };
}

/** As where a control goes that has the focus: the next Tab leads on from there. */
function goOnFrom(place: Range): void {
  const mark = document.createElement("span");
  mark.tabIndex = -1;
  place.insertNode(mark);
  mark.focus({ preventScroll: true });
  mark.remove();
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
      if (focused === document.body) {
        // Its control has gone, and the browser goes on from there, unless that leads out.
        const end = stops.at(event.shiftKey ? -1 : 0);
        setTimeout(() => container.contains(document.activeElement) || end?.focus());
        return;
      }
      const target = nextStop(stops, focused, event.shiftKey, wrap || above.length > 0, inside);
      if (target || wrap || stops.length === 0) event.preventDefault();
      target?.focus();
    };
    document.addEventListener("keydown", keepInside);
    return () => {
      document.removeEventListener("keydown", keepInside);
      // What has come in its place, or was clicked, may have the focus by now.
      const focused = document.activeElement;
      const mayReturn = focused === document.body || container.contains(focused);
      dialogFocusStack.splice(dialogFocusStack.lastIndexOf(container), 1);
      if (mayReturn) goBack();
      for (const work of whenUncovered) work(container);
    };
  }, [containerRef, active, wrap]);
}

/**
 * Whoever closes a panel, or a form, goes on with the keys where they were when they opened it. What a button shows and hides
 * may have been open before them, and leads back to that one.
 */
export function useFocusReturn(opened: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = opened.current;
    const goBack = rememberFocus(element);
    return () => {
      if (!element?.contains(document.activeElement)) return;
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

/** In a narrow window the list of conversations is a screen of its own, and the other one is hidden. */
function shownScreen(): HTMLElement | undefined {
  const screens = ['main, [role="main"]', "aside"].map((screen) =>
    document.querySelector<HTMLElement>(screen),
  );
  return screens.find((screen) => screen !== null && screen.getClientRects().length > 0) ?? undefined;
}

/** Tab leads on to what is in it, and those who listen hear its name. */
export function focusScreen(): void {
  const screen = shownScreen();
  const named = screen?.ariaLabel ? screen : (screen?.querySelector<HTMLElement>("h1, h2") ?? screen);
  if (!named) return;
  named.tabIndex = -1;
  named.focus({ preventScroll: true });
}
