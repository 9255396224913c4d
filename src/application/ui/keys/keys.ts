/**
 * Where the letters go that somebody types. Every event is heard here once, before and after everybody else; `whoGets` says
 * who is meant.
 */
import { isChord } from "../../preferences/shortcuts";
import {
  dropTyped,
  isComing,
  isFocusFree,
  isKept,
  isRedone,
  isWaitingField,
  redoThere,
  waitInField,
} from "./coming";
import { isInText, takesText } from "./focus-stops";
import { isLeftByMouse, lastDeed } from "./last-deed";
import { hold, noteLoss, stayAt } from "./lost-focus";
import { chooseBox, leadToBox, settle, settleSoon, waitForBox, whoGetsNow } from "./message-boxes";
import { forgetLastKey, isSecondClick, isSecondKey } from "./second-presses";
import { hasSlidUnder, noteOwnDeed, notePointer, noteUnderPointer } from "./slid-under";

/** What is pressed to have something done, not to type in it or to read on from there. */
const CONTROLS = 'a, button, label, summary, [role="button"], input:is([type="checkbox"], [type="radio"])';
/** Keys that somebody moves with. */
const STEPS = /^(Tab|Arrow|Home|End|Page)/;

/** Also "v" with the key that makes it paste. */
export function isWriting(event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey !== metaKey && !altKey && code === "KeyV") return true;
  return !isChord(event) && ([...key].length === 1 || key === "Dead" || key === "Process");
}

const drop = (event: Event) => {
  event.preventDefault();
  event.stopImmediatePropagation();
};
const early = { capture: true };

/** Before this key. */
let wasTyping = false;

window.addEventListener(
  "keydown",
  (event) => {
    const { key } = event;
    // It was pressed long ago.
    if (isRedone()) return;
    // While a word is put together from several keys, they belong to that. The field still gets them.
    if (event.isComposing) return event.stopImmediatePropagation();
    if (isSecondKey(event)) return drop(event);
    const isStep = STEPS.test(key) && (key === "Tab" || !isInText());
    if (isStep) lastDeed.pressed = null;
    wasTyping = lastDeed.isTyping;
    if (isStep && !isComing()) Object.assign(lastDeed, { hasMoved: false, isCutOff: false });
    Object.assign(lastDeed, {
      isPressing: false,
      isByFinger: false,
      isStepping: key === "Tab",
      isTyping: isWriting(event) || key === "Backspace",
    });
    if (isKept(event)) drop(event);
  },
  early,
);

/** When letters were last typed at a control, and nobody was there to take them. */
let typedAwayAt = Number.NEGATIVE_INFINITY;
/** After a longer pause, whoever came to the control by keys means it again. */
const PAUSE_MS = 2000;

/** The end of a word or of a sentence, and not a press. */
function endsWord({ key, timeStamp }: KeyboardEvent): boolean {
  const isTyped = typedAwayAt > Number.NEGATIVE_INFINITY;
  const isTypedOn = isLeftByMouse(document.activeElement) ? isTyped : timeStamp - typedAwayAt < PAUSE_MS;
  return isTypedOn && (key === "Enter" || key === " ");
}

// After everybody else: a key that has done something isn't typed.
window.addEventListener("keydown", (event) => {
  if (event.defaultPrevented || isInText()) return;
  if (endsWord(event)) event.preventDefault();
  // At a control, a space that follows no letter is a press.
  if (!isWriting(event) || (event.key === " " && !wasTyping)) return;
  const taker = whoGetsNow();
  if (taker === "coming") waitForBox();
  else if (taker === "focused" && isLeftByMouse(document.activeElement) && goBackToText()) return;
  else if (typeof taker === "string") typedAwayAt = event.timeStamp;
  else taker.field.current?.focus({ preventScroll: true });
});

/** In a dialog, whoever presses a button in the middle of a text types on there. */
function goBackToText(): boolean {
  const field = lastDeed.left?.deref();
  const around = document.activeElement?.closest('[role="dialog"]');
  if (!(field instanceof HTMLElement) || !around?.contains(field)) return false;
  field.focus({ preventScroll: true });
  return document.activeElement === field;
}

window.addEventListener(
  "pointerdown",
  ({ target, pointerType }) => {
    const isText = target instanceof Element && takesText(target);
    Object.assign(lastDeed, {
      isPressing: true,
      isByFinger: pointerType === "touch",
      isStepping: false,
      isTyping: false,
      isCutOff: false,
      pressed: null,
    });
    typedAwayAt = Number.NEGATIVE_INFINITY;
    if (!isText) return;
    lastDeed.hasMoved = false;
    dropTyped();
  },
  early,
);
for (const name of ["pointerup", "pointercancel", "dragend", "contextmenu"]) {
  window.addEventListener(
    name,
    () => {
      lastDeed.isPressing = false;
      settleSoon();
    },
    early,
  );
}
/** The last press of the mouse was meant for something else, and so is the click that follows from it. */
let isMisplaced = false;
for (const name of ["mousedown", "click", "auxclick", "dblclick", "contextmenu"] as const) {
  window.addEventListener(
    name,
    (event) => {
      if (name === "mousedown") isMisplaced = hasSlidUnder(event) || isSecondClick(event);
      // Keys and programs click without a press, and open menus.
      const isByKey = name === "contextmenu" ? event.button !== 2 : name === "click" && event.detail === 0;
      if (isMisplaced && !isByKey) drop(event);
      else leaveFocus(event);
    },
    early,
  );
}
window.addEventListener("mousemove", notePointer, early);
window.addEventListener("mouseover", noteUnderPointer, early);
for (const name of ["wheel", "keydown", "mouseup"]) {
  window.addEventListener(name, noteOwnDeed, { capture: true, passive: true });
}

/** The next key isn't meant for what a mouse has pressed. */
function leaveFocus(event: MouseEvent): void {
  const { type, target, button, detail } = event;
  if (!(target instanceof Element) || takesText(target) || detail === 0) return;
  const control = target.closest(CONTROLS);
  // It can be dragged until it is let go.
  const isLink = target.closest("a") !== null;
  if ((!control && button !== 2) || type !== (isLink ? "click" : "mousedown")) return;
  // Whoever is in the middle of a search goes on with that.
  const taker = whoGetsNow();
  const isSearching = !isLink && isInText() && typeof taker !== "string" && !taker.isShy();
  if (isSearching || leadToBox()) {
    if (!isLink) event.preventDefault();
    return;
  }
  const { activeElement } = document;
  if (activeElement && isInText()) lastDeed.left = new WeakRef(activeElement);
  lastDeed.pressed = control && new WeakRef(control);
}

document.addEventListener("focusin", ({ target }) => {
  if (!(target instanceof HTMLElement)) return;
  redoThere();
  if (isFocusFree()) return;
  // What closes gives the focus back, but what was asked for is still coming.
  const { isPressing, isStepping } = lastDeed;
  if (isComing() && !isPressing && !isStepping) return waitInField();
  hold(target);
  typedAwayAt = Number.NEGATIVE_INFINITY;
  if (takesText(target)) Object.assign(lastDeed, { hasMoved: false, isCutOff: false });
  chooseBox(target);
});
document.addEventListener("input", ({ target }) => {
  forgetLastKey();
  if (target instanceof HTMLElement) stayAt(target);
});
document.addEventListener("focusout", ({ target, relatedTarget }) => {
  if (relatedTarget !== null) return;
  noteLoss(target);
  if (isWaitingField(target)) queueMicrotask(settle);
  // Somebody else has closed the field, or whatever it was, in the middle of a word.
  const isInText = typedAwayAt > Number.NEGATIVE_INFINITY || (target instanceof Element && takesText(target));
  if (isInText && !isWaitingField(target) && lastDeed.isTyping && document.hasFocus())
    lastDeed.isCutOff = true;
  settleSoon();
});
