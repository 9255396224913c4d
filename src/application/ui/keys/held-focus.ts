/**
 * Where the focus is, and where it goes on once its control can't have it. What saves is disabled until it has, and much of
 * what is pressed goes away with that. Either loses the focus: the next key would find nothing, and Tab begin anew.
 */
import {
  areaAround,
  elementAt,
  FOCUSABLE_SELECTOR,
  isEditableTarget,
  stopsBeside,
  TAKES_FOCUS,
  takesText,
} from "./focus-stops";
import { lastDeed } from "./last-deed";

const REMOVES = "[data-removes]";
/** Such as a call that rings. Whoever has pressed something there goes on with what they were doing. */
const ABOVE = "[data-above-dialogs] *";
/** They do something with the arrow keys, for whoever has just pressed them. */
const STEERED = 'input[type="range"], [controls]';

/** A control, and where it stands or stood: a range stays in its place. */
interface Spot {
  /** What leads back there may outlive the whole screen that it was on. */
  element: WeakRef<HTMLElement>;
  place: Range;
}

interface Held {
  element: HTMLElement;
  place: Range;
  /** What had the focus before it, and before whatever else a mouse has pressed since. */
  before?: Spot | undefined;
}

let held: Held | null = null;
/** The last that had the focus and doesn't lie above everything, without what Tab passes on its way there. */
let below: HTMLElement | null = null;
const changes = new MutationObserver(() => afterDrawing(goOn));

/** What has just come may want the focus itself, and takes it as soon as it is drawn. */
export function afterDrawing(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}

/** Has the focus while words wait in it for their place. Nobody has chosen it. */
export const waitingField = document.createElement("textarea");

export function isFocusFree(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || activeElement === waitingField;
}

export function hold(target: HTMLElement): void {
  // The list of an opened choice has the focus at its options, and goes.
  const element = target.closest("select") ?? target;
  const isPassing = held?.element === element || (lastDeed.isPressing && !takesText(held?.element ?? null));
  const before = isPassing ? held?.before : held && spotOf(held.element, held.place);
  changes.disconnect();
  held = { element, place: placeOf(element), before: before ?? undefined };
  if (!lastDeed.isStepping || !document.querySelector("[data-above-dialogs]")) stayAt(element);
}

export function stayAt(element: HTMLElement): void {
  if (!element.matches(ABOVE)) below = element;
}

/** Whoever presses beside everything leaves the field on purpose. */
export function letGo(element: EventTarget | null): void {
  const isMeant = lastDeed.isPressing || lastDeed.isByFinger;
  if (isMeant && held?.element === element && held.element.isConnected && !held.element.matches(":disabled"))
    held = null;
}

function placeOf(element: HTMLElement): Range {
  const place = document.createRange();
  if (element.parentNode) place.setStartBefore(element);
  place.collapse(true);
  return place;
}

function spotOf(element: HTMLElement, place = placeOf(element)): Spot {
  return { element: new WeakRef(element), place };
}

/** A mouse has left the focus at what it has pressed. The next key isn't meant for that. */
export function isLeftByMouse(): boolean {
  const { activeElement } = document;
  if (!activeElement || activeElement !== lastDeed.pressed?.deref()) return false;
  return !takesText(activeElement) && !activeElement.matches(STEERED);
}

/** Whoever has clicked into the messages and typed nothing since scrolls there, by keys that the text has no use for. */
export function goBackToScroll({ key, shiftKey, ctrlKey }: KeyboardEvent): void {
  const { activeElement: field } = document;
  const isFree = field instanceof HTMLTextAreaElement && (field.value === "" || key.startsWith("Page"));
  if (!isFree || shiftKey || ctrlKey || lastDeed.typedAt !== null || !/^(Page|Home|End)/.test(key)) return;
  lastDeed.pressed?.deref()?.closest<HTMLElement>('[role="log"]')?.focus({ preventScroll: true });
}

/** In a dialog, whoever presses a button in the middle of a text types on there. */
export function goBackToText(): boolean {
  const field = isLeftByMouse() ? held?.before?.element.deref() : undefined;
  const around = document.activeElement?.closest('[role="dialog"]');
  if (!field || !takesText(field) || !around?.contains(field)) return false;
  field.focus({ preventScroll: true });
  return document.activeElement === field;
}

/** What had the focus before this came, in which a field may have taken it by now. */
function spotBefore(opened: Element | null): Spot | undefined {
  if (!held || opened?.contains(document.activeElement)) return held?.before;
  const isOver = isFocusFree() && held.element.matches(ABOVE);
  return isOver && below ? spotOf(below) : spotOf(held.element, held.place);
}

/**
 * Leads back from what has just opened to where the keys were. What hangs on an anchor leads there instead, but for whoever
 * was in a text field.
 */
export function rememberFocus(opened: Element | null, anchor?: HTMLElement): () => void {
  const before = spotBefore(opened);
  const isWriting = isEditableTarget(before?.element.deref() ?? null);
  const control = anchor && !isWriting ? focusableAt(anchor) : null;
  const spot = control ? spotOf(control) : before;
  return () => spot && giveBack(spot);
}

/** A row takes no focus itself, but its link does. */
function focusableAt(anchor: HTMLElement): HTMLElement | null {
  return anchor.matches(TAKES_FOCUS) ? anchor : anchor.querySelector(FOCUSABLE_SELECTOR);
}

/** What was done meanwhile may have taken it away, or still be under way. */
function giveBack(spot: Spot): void {
  const element = spot.element.deref();
  if (lastDeed.isCutOff) focusScreen();
  else if (document.activeElement === waitingField) held = element ? { element, place: spot.place } : null;
  else if (element?.isConnected) focusAt(element);
  else goOnFrom(spot);
}

/** What is still covered takes it a little later. */
function focusAt(element: HTMLElement): void {
  element.focus({ preventScroll: true });
  if (document.activeElement === element) return;
  held = { element, place: placeOf(element) };
  afterDrawing(goOn);
}

/** What was waited for doesn't come, or takes no focus. */
export function leaveWaitingField(): void {
  // Another place has another message box.
  if (lastDeed.cameAt !== null && held?.element.isConnected && isEditableTarget(held.element)) held = null;
  waitingField.blur();
  goOn();
}

/** Once nothing has the focus any more. */
export function goOn(): void {
  if (!held || document.activeElement !== document.body) return;
  const { element, place } = held;
  const isGone = !element.isConnected;
  const isBusy = element.matches(":disabled");
  if (element.matches(ABOVE) && (isGone || isBusy)) below?.focus({ preventScroll: true });
  else if (isGone) goOnFrom(spotOf(element, place));
  else if (isBusy)
    changes.observe(document, { attributeFilter: ["disabled"], childList: true, subtree: true });
  else {
    element.focus({ preventScroll: true });
    // A heading takes it only once.
    if (document.activeElement !== element) focusScreen(areaAround(element));
  }
}

function goOnFrom(spot: Spot): void {
  held = null;
  const next = successorOf(spot);
  if (next && !lastDeed.isCutOff) focusAt(next);
  else focusScreen(areaAround(elementAt(spot.place)));
}

function successorOf({ element, place }: Spot): HTMLElement | undefined {
  const gone = element.deref();
  // The tools of a message go when it loses the focus, and much else in it once it was pressed.
  const message = elementAt(place)?.closest<HTMLElement>("article[tabindex]");
  if (message) return message;
  // A row that moves to another part of its list is drawn anew there.
  const links = areaAround(elementAt(place))?.querySelectorAll<HTMLElement>("a[href]") ?? [];
  const again = [...links].find((link) => link.getAttribute("href") === gone?.getAttribute("href"));
  if (again) return again;
  const stops = stopsBeside(place);
  // Whoever takes out one row after the other isn't led into a field, where the next Enter would save, and whoever declines
  // one request after the other accepts none.
  const isAlike = (stop: HTMLElement) =>
    gone?.matches(REMOVES)
      ? stop.matches(REMOVES)
      : nameOf(stop) !== "" && nameOf(stop) === (gone && nameOf(gone));
  return stops.find(isAlike) ?? stops.find((stop) => stop.matches("[data-autofocus]")) ?? stops[0];
}

const nameOf = ({ title, textContent }: HTMLElement) => title || textContent.trim();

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
