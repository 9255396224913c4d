/**
 * What saves is disabled until it has, and much of what is pressed goes away with that. Either loses the focus: the next key
 * would find nothing, and Tab begin anew. A control gets it back once it can be used again. When it is gone, the focus goes on
 * to what follows from it, or to the screen that has come in place of a whole one.
 */
import { areaOf, stopsBeside } from "./focus-stops";
import { lastDeed } from "./last-deed";

const REMOVES = "[data-removes]";
/** Such as a call that rings. Whoever has pressed something there goes on with what they were doing. */
const ABOVE = "[data-above-dialogs] *";

let held: HTMLElement | null = null;
/** The last that had the focus and doesn't lie above everything, without what Tab passes on its way there. */
let below: HTMLElement | null = null;
let isWaiting = false;
/** Where the held control stands, or stood: a range stays in its place. */
let place = document.createRange();
const goOnSoon = () => requestAnimationFrame(() => setTimeout(goOnFromLost));
const changes = new MutationObserver(goOnSoon);

/** Once nothing has the focus any more. */
export function goOnFromLost(): void {
  if (!held || document.activeElement !== document.body) return;
  if (held.matches(ABOVE) && (!held.isConnected || held.matches(":disabled"))) {
    forget();
    below?.focus({ preventScroll: true });
  } else if (!held.isConnected) {
    const stops = stopsBeside(place);
    // Whoever takes out one row after the other isn't led into a field, where the next Enter would save, and whoever
    // declines one request after the other accepts none.
    const isAlike = held.matches(REMOVES) ? isRemoving : isNamedLike(held);
    const next = stops.find(isAlike) ?? stops[0];
    forget();
    if (next && !lastDeed.isCutOff) next.focus({ preventScroll: true });
    else focusScreen(areaOf(place));
  } else if (held.matches(":disabled")) {
    isWaiting = true;
    changes.observe(document, { attributeFilter: ["disabled"], childList: true, subtree: true });
  } else if (isWaiting) held.focus({ preventScroll: true });
  else forget();
}

const isRemoving = (stop: Element) => stop.matches(REMOVES);

function isNamedLike(pressed: HTMLElement): (stop: HTMLElement) => boolean {
  const nameOf = ({ title, textContent }: HTMLElement) => title || textContent.trim();
  const name = nameOf(pressed);
  return (stop) => name !== "" && nameOf(stop) === name;
}

/** In a narrow window the list of conversations is a screen of its own, and the other one is hidden. */
function shownScreen(): Element | undefined {
  const screens = ['main, [role="main"]', "aside"].map((screen) => document.querySelector(screen));
  return screens.find((screen) => screen !== null && screen.getClientRects().length > 0) ?? undefined;
}

/** Tab leads on to what is in it, and those who listen hear its name. */
export function focusScreen(screen = shownScreen()): void {
  const named = screen?.ariaLabel ? screen : (screen?.querySelector("h1, h2") ?? screen);
  if (!(named instanceof HTMLElement)) return;
  if (!named.hasAttribute("tabindex")) {
    named.tabIndex = -1;
    // A mouse that is pressed there later leaves the focus where it is.
    named.addEventListener("blur", () => named.removeAttribute("tabindex"), { once: true });
  }
  named.focus({ preventScroll: true });
}

function forget(): void {
  held = null;
  isWaiting = false;
  changes.disconnect();
}

export function placeOf(element: Element): Range {
  const range = document.createRange();
  if (element.parentNode) range.setStartBefore(element);
  range.collapse(true);
  return range;
}

/** For what has lain over an element that had the focus. What was done there may have taken it away, or still be under way. */
export function giveFocusBack(element: HTMLElement, itsPlace: Range): void {
  if (lastDeed.isCutOff) {
    focusScreen();
    return;
  }
  element.focus({ preventScroll: true });
  if (document.activeElement === element) return;
  hold(element, itsPlace);
  isWaiting = true;
  goOnSoon();
}

export function hold(element: HTMLElement, itsPlace = placeOf(element)): void {
  forget();
  held = element;
  place = itsPlace;
  if (!lastDeed.isStepping || !document.querySelector("[data-above-dialogs]")) stayAt(element);
}

export function stayAt(element: HTMLElement): void {
  if (!element.matches(ABOVE)) below = element;
}

/** What has the focus. When that has just gone from above the page, what had it before. */
export function focusedBelow(): Element | null {
  const { activeElement, body } = document;
  return activeElement === body && held?.matches(ABOVE) ? below : activeElement;
}

/** What has saved at once can be used again before anybody looks. */
export function noteLoss(element: EventTarget | null): void {
  if (element === held && held?.matches(":disabled")) isWaiting = true;
}
