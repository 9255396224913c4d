/**
 * Where the focus is, and where it goes on once its control can't have it. What saves is disabled until it has, and much of
 * what is pressed goes away with that. Either loses the focus: the next key would find nothing, and Tab begin anew.
 */
import { useLayoutEffect } from "react";
import {
  areaAround,
  elementAt,
  FOCUSABLE_SELECTOR,
  isEditableTarget,
  siblingStop,
  stopsBeside,
  TAKES_FOCUS,
  takesText,
} from "./focus-stops";
import { lastDeed } from "./last-deed";

const REMOVES = "[data-removes]";
const OPENS_MENU = '[aria-haspopup="menu"]';
/** The tools of a message go when it loses the focus, and much else in it once it was pressed. */
const KEEPERS = "article[tabindex], [data-keeps-focus]";
/** Others hear of it at once. The next press may still be meant for what has ended the last call. */
const BEGINS = "[data-begins]";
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
  /** What had the focus before it, and before whatever else was pressed or passed since. */
  before?: Spot | undefined;
  /** Tab has led here, perhaps on its way to something above everything. */
  isPassed?: boolean;
  /** Its own press has disabled it or taken it away, for a while or for good. What was under way before has no part in it. */
  others?: ReadonlySet<symbol> | undefined;
}

let held: Held | null = null;
const changes = new MutationObserver(() => afterDrawing(goOn));
/** What people have asked for and wait for, as long as it is drawn so. */
const works = new Set<symbol>();

/** For as long as this is under way, the focus waits for what a press has disabled or taken away. */
export function useWork(isUnderWay: boolean): void {
  useLayoutEffect(() => {
    if (!isUnderWay) return;
    const work = Symbol();
    works.add(work);
    return () => {
      works.delete(work);
      afterDrawing(goOn);
    };
  }, [isUnderWay]);
}

for (const name of ["keydown", "click"]) {
  const notePress = () => {
    // A quick key comes before anything else has noticed.
    if (held?.others && held.element.isConnected) goOn();
    const pressed = held;
    if (!pressed || !isThere(pressed.element)) return;
    pressed.others = new Set(works);
    setTimeout(() => {
      if (isThere(pressed.element)) pressed.others = undefined;
      else if (pressed.element.isConnected) goOn();
    });
  };
  window.addEventListener(name, notePress, { capture: true });
}

const isThere = (control: HTMLElement) => control.isConnected && !control.matches(":disabled");

/** What has just come may want the focus itself, and takes it as soon as it is drawn. */
export function afterDrawing(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}

/** Has the focus while words wait in it for their place. Nobody has chosen it. */
export const waitingField = document.createElement("textarea");

export function isFocusLost(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || activeElement === waitingField;
}

/** Whoever has pressed something by a key goes on from there, as soon as that can be. */
export function isFocusFree(): boolean {
  const isByMouse = !held || held.element === lastDeed.pressed?.deref();
  const isAwaited = !isByMouse && (held?.element.isConnected || held?.others !== undefined);
  return isFocusLost() && (!isAwaited || document.activeElement === waitingField);
}

/** What has the focus, or gets it back after a wait. */
export function heldElement(): Element | null {
  const { activeElement } = document;
  return activeElement === waitingField ? (held?.element ?? null) : activeElement;
}

export function hold(target: HTMLElement): void {
  // The list of an opened choice has the focus at its options, and goes.
  const element = target.closest("select") ?? target;
  const isPassed = lastDeed.isStepping && document.querySelector("[data-above-dialogs]") !== null;
  const before = held && (isPassing(held, element) ? held.before : spotOf(held.element, held.place));
  changes.disconnect();
  held = { element, place: placeOf(element), before: before ?? undefined, isPassed };
}

function isPassing({ element, isPassed }: Held, next: HTMLElement): boolean {
  const { isPressing, isStepping } = lastDeed;
  if (element === next || element.matches(ABOVE)) return true;
  return isStepping ? isPassed === true : isPressing && !takesText(element);
}

/** They have written there. */
export function stayAt(element: HTMLElement): void {
  if (held?.element === element) held.isPassed = false;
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
  const isOver = isFocusLost() && held?.element.matches(ABOVE);
  if (!held || isOver || opened?.contains(document.activeElement)) return held?.before;
  return spotOf(held.element, held.place);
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
  return () => {
    if (!spot) return;
    giveBack(spot);
    const { activeElement } = document;
    // React hears of no focus that moves while it draws.
    queueMicrotask(() => {
      if (document.activeElement === activeElement && activeElement === held?.element)
        activeElement?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
    });
  };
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
  if (element.matches(BEGINS)) {
    focusScreen(areaAround(element));
    return;
  }
  element.focus({ preventScroll: true });
  if (document.activeElement === element) return;
  // Perhaps the answer to a question has disabled it.
  held = { element, place: placeOf(element), others: held?.others };
  afterDrawing(goOn);
}

/** What was waited for doesn't come, or takes no focus. */
export function leaveWaitingField(isWritten: boolean): void {
  // Another place has another message box.
  if (lastDeed.cameAt !== null && held?.element.isConnected && isEditableTarget(held.element)) held = null;
  waitingField.blur();
  // With words in it, a message box that they may be meant for comes first.
  if (isWritten) queueMicrotask(goOn);
  else goOn();
}

/** Once nothing has the focus any more. */
export function goOn(): void {
  const { activeElement, body } = document;
  // Browsers take the focus from what is disabled with the next frame only.
  if (!held || (activeElement !== body && !activeElement?.matches(":disabled"))) return;
  const { element, place, others } = held;
  const isGone = !element.isConnected;
  const isOver = others ? [...works].every((work) => others.has(work)) : isGone;
  if (isThere(element)) {
    if (!element.matches(BEGINS)) element.focus({ preventScroll: true });
    // A heading takes it only once.
    if (document.activeElement !== element) focusScreen(areaAround(element));
  } else if (held.before && element.matches(ABOVE)) giveBack(held.before);
  else if (isOver) goOnFrom(isGone ? spotOf(element, place) : spotOf(element));
  else changes.observe(document, { attributeFilter: ["disabled"], childList: true, subtree: true });
}

function goOnFrom(spot: Spot): void {
  held = null;
  const next = successorOf(spot);
  const around = elementAt(spot.place);
  const screen = around?.querySelector(".page-frame") ?? areaAround(around);
  if (next && !lastDeed.isCutOff) focusAt(next);
  else if (screen) focusScreen(screen);
  // With a panel, its whole place may have gone, and React is still drawing the next one.
  else queueMicrotask(() => isFocusLost() && focusScreen());
}

function successorOf({ element, place }: Spot): HTMLElement | undefined {
  const gone = element.deref();
  const keeper = elementAt(place)?.closest<HTMLElement>(KEEPERS);
  if (keeper) return keeper;
  const again = gone?.isConnected === false ? drawnAnew(gone, areaAround(elementAt(place))) : undefined;
  if (again) return again;
  // With its whole page gone, what stands beside that has nothing to do with it, such as the button that closes the settings.
  if (gone && areaAround(gone)?.isConnected === false) return undefined;
  // Nobody removes anything by one press more on something else.
  const kind = [REMOVES, OPENS_MENU].find((selector) => gone?.matches(selector));
  const isHarmless = (stop: HTMLElement) => kind === REMOVES || !stop.matches(REMOVES);
  const sibling = gone?.isConnected ? siblingStop(gone) : undefined;
  if (sibling && isHarmless(sibling)) return sibling;
  const stops = stopsBeside(place).filter(isHarmless);
  // Whoever takes out one row after the other isn't led into a field, where the next Enter would save, nor from the menu of
  // one to another place. And whoever declines one request after the other accepts none.
  const isAlike = (stop: HTMLElement) =>
    kind ? stop.matches(kind) : nameOf(stop) !== "" && nameOf(stop) === (gone && nameOf(gone));
  const next = stops.find(isAlike) ?? stops.find((stop) => stop.matches("[data-autofocus]"));
  // A space that is still pressed would be written there.
  return next ?? stops.slice(0, 1).find((stop) => !takesText(stop));
}

/** A row that moves to another part of its list is another one there. Its link tells which, and its buttons keep their names. */
function drawnAnew(gone: HTMLElement, area: Element | undefined): HTMLElement | undefined {
  const old = [gone, ...rowOf(gone)].find((control) => control.matches("a[href]"));
  const links = [...(area?.querySelectorAll<HTMLElement>("a[href]") ?? [])];
  const link = links.find((other) => other.getAttribute("href") === old?.getAttribute("href"));
  const same = rowOf(link).find(({ ariaLabel }) => ariaLabel && ariaLabel === gone.ariaLabel);
  return same ?? link;
}

const rowOf = (control?: HTMLElement) => [...(control?.parentElement?.children ?? [])] as HTMLElement[];

const nameOf = ({ title, textContent }: HTMLElement) => title || textContent.trim();

/** In a narrow window the list of conversations is a screen of its own, and the other one is hidden. */
function shownScreen(): Element | undefined {
  const screens = ['main, [role="main"]', "aside"].map((screen) => document.querySelector(screen));
  return screens.find((screen) => screen !== null && screen.getClientRects().length > 0) ?? undefined;
}

/** Whoever has pressed the way to a screen goes on there, and not at that button. */
export function goOnInScreen(): void {
  const screen = shownScreen();
  if (isLeftByMouse() && !screen?.contains(document.activeElement)) focusScreen(screen);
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
