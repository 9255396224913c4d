/**
 * What saves is disabled until it has, and much of what is pressed goes away with that. Either loses the focus: the next key
 * would find nothing, and Tab begin anew. A control gets it back once it can be used again. When it is gone, the focus goes on
 * to what follows from it, or to the screen that has come in place of a whole one, unless something else has taken it
 * meanwhile.
 */
import { isTypingBrokenOff } from "./broken-off-typing";
import { areaOf, stopsBeside } from "./focus-stops";

const REMOVES = "[data-removes]";

/** Such as a call that rings. Whoever has pressed something there goes on with what they were doing. */
const ABOVE = "[data-above-dialogs] *";

let held: HTMLElement | null = null;
/** The last that had the focus and doesn't lie above everything, without what Tab passes on its way there. */
let below: HTMLElement | null = null;
let isStepping = false;
let isWaiting = false;
/** Where the held control stands, or stood: a range stays in its place. */
let place = document.createRange();
// What takes its place may want the focus itself, and says so once it is drawn.
const goOnSoon = () => requestAnimationFrame(() => setTimeout(goOn));
const changes = new MutationObserver(goOnSoon);

function goOn(): void {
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
    if (next && !isTypingBrokenOff()) next.focus({ preventScroll: true });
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

/** Tab leads on to what is in it, and those who listen hear its name. */
export function focusScreen(screen = document.querySelector('main, [role="main"]')): void {
  const named = screen?.ariaLabel ? screen : (screen?.querySelector("h1, h2") ?? screen);
  if (!(named instanceof HTMLElement)) return;
  if (!named.hasAttribute("tabindex")) {
    named.tabIndex = -1;
    // A mouse that is pressed there later leaves the focus where it is.
    named.addEventListener("blur", () => named.removeAttribute("tabindex"), { once: true });
  }
  named.focus({ preventScroll: true });
}

function stayAt(target: EventTarget | null): void {
  if (target instanceof HTMLElement && !target.matches(ABOVE)) below = target;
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

/** What has the focus. When that has just gone from above the page, what had it before. */
export function focusedElement(): Element | null {
  const { activeElement, body } = document;
  return activeElement === body && held?.matches(ABOVE) ? below : activeElement;
}

/** For what has lain over an element that had the focus. What was done there may have taken it away, or still be under way. */
export function giveFocusBack(element: HTMLElement, itsPlace: Range): void {
  if (isTypingBrokenOff()) {
    focusScreen();
    return;
  }
  element.focus({ preventScroll: true });
  if (document.activeElement === element) return;
  held = element;
  place = itsPlace;
  isWaiting = true;
  goOnSoon();
}

document.addEventListener("focusin", ({ target }) => {
  forget();
  if (!(target instanceof HTMLElement)) return;
  held = target;
  place = placeOf(target);
  if (!isStepping || !document.querySelector("[data-above-dialogs]")) stayAt(target);
});
document.addEventListener("input", ({ target }) => stayAt(target));
for (const name of ["keydown", "pointerdown"]) {
  const note = (event: Event) => {
    isStepping = event instanceof KeyboardEvent && event.key === "Tab";
  };
  document.addEventListener(name, note, { capture: true });
}
document.addEventListener("focusout", ({ target, relatedTarget }) => {
  if (relatedTarget !== null) return;
  // What has saved at once can be used again before anybody looks.
  if (target === held && held?.matches(":disabled")) isWaiting = true;
  goOnSoon();
});
