/**
 * Whoever types means the message box. A mouse leaves the focus at whatever it has pressed, where the next words would be
 * lost, or press it again: the focus goes on to the message box at once, so that it also gets what is put together from
 * several keys. Whoever moves by keys keeps their place, which only letters lead away from.
 */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from "react";
import { isChord } from "../preferences/shortcuts";
import { breakOffTyping, isTypingBrokenOff, resumeTyping } from "./broken-off-typing";
import { dialogFocusStack, isEditableTarget } from "./focus";

type Field = HTMLTextAreaElement;

interface WritingPlace {
  field: RefObject<Field | null>;
  /** The code of a letter that does something else for now, such as being held to talk. */
  takenKey: () => string | null;
}

/** The one that was written in last stands last. */
let places: readonly WritingPlace[] = [];

/** `takenKey` is asked whenever the focus could go on to the field. */
export function useStrayTyping(field: RefObject<Field | null>, takenKey: () => string | null): void {
  const takenNow = useEffectEvent(takenKey);
  useLayoutEffect(
    () => () => {
      const isFocused = field.current !== null && document.activeElement === field.current;
      // By a dialog, which may go with it.
      const isCovered = dialogFocusStack.length > 0;
      // Else its person has gone to another place.
      if ((isFocused || isCovered) && window.location.pathname === address) breakOffTyping();
    },
    [field],
  );
  useEffect(() => {
    const place = { field, takenKey: () => takenNow() };
    places = [...places, place];
    return () => {
      places = places.filter((other) => other !== place);
    };
  }, [field]);
}

/** What is pressed to have something done, not to type in it or to read on from there. */
const CONTROLS = 'a, button, label, summary, [role="button"], input:is([type="checkbox"], [type="radio"])';
const NO_TEXT = ["checkbox", "radio", "range", "button", "submit", "reset", "file", "color"];
/** Keys that somebody moves with. */
const STEPS = /^(Tab|Arrow|Home|End|Page)/;

let hand: "mouse" | "finger" | "steps" | "keys" = "keys";
/** While a button of the mouse is down: whether it is for reading on there. */
let press: { isForReading: boolean } | null = null;
/** Whether their person wants the focus there, or something has only left it there. */
const wanted = new WeakMap<Element, boolean>();
let last: Element | null = null;
/** Of the page, when its person did something last. */
let address = "";
/** The last that they did was writing. */
let isWritingOn = false;
/** When letters were last typed at the focused control, where no message box is in reach. */
let typedAtControl = Number.NEGATIVE_INFINITY;
const isTypedAtControl = () => typedAtControl > Number.NEGATIVE_INFINITY;
/** After a longer pause, whoever came to the control by keys means it again. */
const PAUSE_MS = 2000;

/** For what somebody is led to, to read on from there. */
export function focusForReading(element: HTMLElement): void {
  wanted.set(element, true);
  element.focus({ preventScroll: true });
}

function takesText(element: Element): boolean {
  if (element instanceof HTMLInputElement) return !NO_TEXT.includes(element.type);
  // The list of an opened choice has the focus at its options.
  return element.matches(
    'textarea, select, option, iframe, [contenteditable]:not([contenteditable="false"])',
  );
}

function isWanted(element: Element): boolean {
  const before = wanted.get(element);
  if (press) return press.isForReading;
  if (hand === "steps") return true;
  if (before !== undefined) return before;
  // A script has moved it: from a control that keys have led to, or for somebody who was just writing.
  return hand === "keys" && last !== null && !takesText(last) && wanted.get(last) === true;
}

function isLeftBehind(element: Element): boolean {
  return wanted.get(element) === false && !takesText(element);
}

/** Where words that are typed at this element belong, unless something lies above all message boxes. */
function writingPlaceFor(element: Element): WritingPlace | undefined {
  if (isTypingBrokenOff() || dialogFocusStack.length > 0 || document.querySelector(".menu")) return undefined;
  const { fullscreenElement } = document;
  const open = places.filter(({ field: { current } }) => {
    const isShown = current !== null && current.getClientRects().length > 0 && !current.closest("[inert]");
    return isShown && !current.disabled && (!fullscreenElement || fullscreenElement.contains(current));
  });
  const latest = open.at(-1);
  // Whoever is in the middle of a text goes on with it.
  if (latest?.field.current?.value) return latest;
  // A thread has a message box of its own beside that of its conversation.
  const around = element.closest("main, .panel");
  return open.findLast(({ field }) => around?.contains(field.current)) ?? latest;
}

/** The field that the focus has gone on to, until its person does anything. */
let offered: Field | null = null;

/** Whether somebody is busy with a field, and not only offered it. */
export function isFieldInUse(): boolean {
  const { activeElement } = document;
  return isEditableTarget(activeElement) && activeElement !== offered;
}

let next: ReturnType<typeof setTimeout> | undefined;

/** Once whatever was pressed has done its work: it may have opened a dialog, or be gone. */
export function offerMessageBox(): void {
  clearTimeout(next);
  next = setTimeout(() => {
    const { activeElement, body } = document;
    const isGone = activeElement === body && last?.isConnected === false;
    const element = isGone ? last : activeElement;
    const isMarking = window.getSelection()?.isCollapsed === false;
    if (!element || press || hand === "finger" || isMarking || !isLeftBehind(element)) return;
    const place = writingPlaceFor(element);
    if (place?.takenKey() !== null) return;
    offered = place.field.current;
    offered?.focus({ preventScroll: true });
  });
}

/** Also "v" with the key that makes it paste. */
export function isWriting(event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey !== metaKey && !altKey && code === "KeyV") return true;
  return !isChord(event) && ([...key].length === 1 || key === "Dead" || key === "Process");
}

const early = { capture: true };
document.addEventListener(
  "pointerdown",
  ({ target, button, pointerType }) => {
    offered = null;
    address = window.location.pathname;
    isWritingOn = false;
    typedAtControl = Number.NEGATIVE_INFINITY;
    hand = pointerType === "touch" ? "finger" : "mouse";
    const control = target instanceof Element ? target.closest(CONTROLS) : null;
    press = { isForReading: button === 0 && target instanceof Element && !control };
    // Keys had led to it before, and it keeps the focus.
    if (control && control === document.activeElement) wanted.set(control, false);
  },
  early,
);
for (const name of ["pointerup", "pointercancel", "dragend"]) {
  document.addEventListener(
    name,
    () => {
      press = null;
      offerMessageBox();
    },
    early,
  );
}
document.addEventListener(
  "keydown",
  (event) => {
    offered = null;
    address = window.location.pathname;
    isWritingOn = isWriting(event) || event.key === "Backspace";
    hand = STEPS.test(event.key) ? "steps" : "keys";
  },
  early,
);
document.addEventListener(
  "focusin",
  ({ target }) => {
    if (!(target instanceof Element)) return;
    wanted.set(target, isWanted(target));
    last = target;
    address = window.location.pathname;
    typedAtControl = Number.NEGATIVE_INFINITY;
    if (takesText(target)) resumeTyping();
    if (target !== offered) offered = null;
    const used = places.find(({ field }) => field.current === target);
    if (used) places = [...places.filter((place) => place !== used), used];
    offerMessageBox();
  },
  early,
);
document.addEventListener(
  "focusout",
  ({ target, relatedTarget }) => {
    if (relatedTarget !== null) return;
    // Somebody else has closed the field in the middle of a word, whatever it was for. Or there was none, and what was typed
    // at a button finds one now.
    const isTyped = target instanceof Element && (takesText(target) || isTypedAtControl());
    if (isTyped && isWritingOn && document.hasFocus() && window.location.pathname === address)
      breakOffTyping();
    offerMessageBox();
  },
  early,
);
// After everybody else: a key that has done something isn't typed.
window.addEventListener("keydown", (event) => {
  const element = document.activeElement;
  if (!element || event.defaultPrevented || takesText(element)) return;
  // The end of a word or of a sentence, not a press.
  const pause = event.timeStamp - typedAtControl;
  const isTyping = isLeftBehind(element) ? isTypedAtControl() : pause < PAUSE_MS;
  if (isTyping && (event.key === " " || event.key === "Enter")) {
    event.preventDefault();
    isWritingOn = true;
  }
  if (!isWriting(event) || (event.key === " " && !isLeftBehind(element))) return;
  const place = writingPlaceFor(element);
  if (place && isTypedAtControl()) breakOffTyping();
  else if (place) place.field.current?.focus({ preventScroll: true });
  else if (event.key !== " " && !element.closest(".menu")) typedAtControl = event.timeStamp;
});
