/**
 * Where the letters go that somebody types. Every event is heard here once, before and after everybody else; `whoGets` says
 * who is meant.
 */
import { comboFromKeyEvent, isChord } from "../../preferences/shortcuts";
import { goBackToMessages, markFromClicked, noteClicked } from "./clicked-message";
import { dropTyped, isComing, isKept, isRedone, isUnwritten, redoThere } from "./coming";
import { isInText, TAKES_FOCUS, takesText } from "./focus-stops";
import { goBackToText, hold, isFocusFree, isLeftByMouse, letGo, stayAt, waitingField } from "./held-focus";
import { lastDeed, settleDown } from "./last-deed";
import { chooseBox, leadToBox, settle, settleSoon, speakAt, waitOn, whoGetsNow } from "./message-boxes";
import { forgetLastKey, isMeantForBefore, isSecondKey, notePointer } from "./presses";
import { meaningOf } from "./who-gets";

/** What is pressed to have something done, not to type in it or to read on from there. */
const CONTROLS = 'a, button, label, summary, [role="button"], input:is([type="checkbox"], [type="radio"])';
/** Keys that somebody moves with. */
const STEPS = /^(Tab|Arrow|Home|End|Page)/;
/** After a longer pause, whoever came to a control by keys means it again. */
const PAUSE_MS = 2000;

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
const early = { capture: true, passive: false };

window.addEventListener(
  "keydown",
  (event) => {
    const { key, timeStamp } = event;
    // It was pressed long ago.
    if (isRedone()) return;
    // While a word is put together from several keys, they belong to that. The field still gets them.
    if (event.isComposing) return event.stopImmediatePropagation();
    if (isSecondKey(event) || goBackToMessages(event)) return drop(event);
    // A space alone begins no text. It was meant for what had the focus before, such as a button that has ended a call.
    if (key === " " && isUnwritten(event.target)) return event.preventDefault();
    const isLetter = isWriting(event) || key === "Backspace";
    const isStep = STEPS.test(key) && (key === "Tab" || !isInText());
    if (isStep || (isInText() && comboFromKeyEvent(event))) lastDeed.pressed = null;
    if (isStep && !isComing()) settleDown();
    Object.assign(lastDeed, {
      at: timeStamp,
      isPressing: false,
      isByFinger: false,
      isStepping: key === "Tab",
    });
    if (isInText() || (!isLetter && key !== "Enter")) lastDeed.typedAt = isLetter ? timeStamp : null;
    if (isKept(event)) drop(event);
  },
  early,
);

// After everybody else: a key that has done something isn't typed.
window.addEventListener("keydown", (event) => {
  if (isInText()) return;
  const { key, timeStamp, defaultPrevented } = event;
  const { typedAt } = lastDeed;
  const isInWords = typedAt !== null && (isLeftByMouse() || timeStamp - typedAt < PAUSE_MS);
  const meaning = defaultPrevented ? "press" : meaningOf(key, isWriting(event), isInWords);
  // With spaces alone nobody goes on writing: soon they press again.
  if (meaning !== "text") lastDeed.typedAt = null;
  else if (key !== " ") lastDeed.typedAt = timeStamp;
  if (meaning === "press") return;
  const taker = meaning === "text" ? whoGetsNow() : "nobody";
  if (taker === "coming") waitOn();
  else if (typeof taker !== "string") taker.field.current?.focus({ preventScroll: true });
  else if (taker === "focused" && goBackToText()) return;
  else if (key === "Enter" || key === " ") event.preventDefault();
});

window.addEventListener(
  "pointerdown",
  ({ target, pointerType, timeStamp }) => {
    const pressed = target instanceof Element ? target.closest(TAKES_FOCUS) : null;
    Object.assign(lastDeed, {
      at: timeStamp,
      pressed: pressed && new WeakRef(pressed),
      isPressing: true,
      isByFinger: pointerType === "touch",
      isStepping: false,
      typedAt: null,
      isCutOff: false,
    });
    if (target instanceof Element) {
      // Of a press on a disabled button, this is all that is heard.
      speakAt(target);
      chooseBox(target);
    }
    if (!takesText(target)) return;
    settleDown();
    dropTyped();
  },
  early,
);
for (const name of ["pointerup", "pointercancel", "dragend", "contextmenu"] as const) {
  window.addEventListener(
    name,
    ({ timeStamp }) => {
      Object.assign(lastDeed, { at: timeStamp, isPressing: false });
      noteClicked();
      settleSoon();
    },
    early,
  );
}
for (const name of ["mousedown", "click", "auxclick", "dblclick", "contextmenu"] as const) {
  window.addEventListener(
    name,
    (event) => {
      if (isMeantForBefore(event)) return drop(event);
      if (name === "click" && event.target instanceof Element) chooseBox(event.target);
      leaveFocus(event);
    },
    early,
  );
}
for (const name of ["mousemove", "mouseover"] as const) window.addEventListener(name, notePointer, early);
window.addEventListener(
  "wheel",
  ({ timeStamp }) => {
    lastDeed.at = timeStamp;
  },
  { capture: true, passive: true },
);

/** The next key isn't meant for what a mouse has pressed. */
function leaveFocus(event: MouseEvent): void {
  const { type, target, button, detail } = event;
  if (!(target instanceof Element) || takesText(target) || detail === 0) return;
  if (type === "mousedown" && event.shiftKey) markFromClicked();
  // It can be dragged until it is let go.
  const isLink = button === 0 && target.closest("a") !== null;
  const isPressed = button === 2 || target.closest(CONTROLS) !== null;
  if (!isPressed || type !== (isLink ? "click" : "mousedown")) return;
  if (leadToBox(isLink) && !isLink) event.preventDefault();
}

document.addEventListener("focusin", ({ target }) => {
  if (!(target instanceof HTMLElement)) return;
  redoThere();
  if (isFocusFree()) return;
  hold(target);
  if (takesText(target)) settleDown();
  // What comes up while somebody types ahead, such as a question, doesn't end their words.
  else if (!isComing()) lastDeed.typedAt = null;
  speakAt(target);
});
document.addEventListener("input", ({ target }) => {
  forgetLastKey();
  if (!(target instanceof HTMLElement)) return;
  stayAt(target);
  chooseBox(target);
});
document.addEventListener("focusout", ({ target, relatedTarget }) => {
  if (relatedTarget !== null) return;
  letGo(target);
  if (target === waitingField) queueMicrotask(settle);
  // Somebody else has closed the field, or whatever it was, in the middle of a word.
  else if (lastDeed.typedAt !== null && document.hasFocus()) lastDeed.isCutOff = true;
  settleSoon();
});
