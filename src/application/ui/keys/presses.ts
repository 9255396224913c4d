/**
 * Presses that are meant for what stood there before: the second of two that follow each other at once, and one on what has
 * just slid under a pointer at rest. A dialog would close as it opens, a call end as it begins, and the next person be let in
 * as well.
 */
import { isOwnDoing, lastDeed } from "./last-deed";

const CONTROLS = "a, button, input, label, select, summary, textarea";
/** Somebody works through a list by it, and no press of it does harm. */
const REPEATED = "[data-repeated]";
/** What a key answers. */
const PRESSED = `a, button:not(${REPEATED}), summary`;
const SENT = "input, textarea";
const TICKED = 'input:is([type="checkbox"], [type="radio"])';
/** Each press makes one more, or takes the last one back. */
const ONCE = "[data-once]";
/** A press there only closes what lies above the place that was meant. */
const ABOVE = ".scrim, .menu-scrim";

/** What browsers count as a double click is only that of a steady hand. */
const AT_ONCE_MS = 500;
const IN_PLACE_PX = 6;
const SEEN_MS = 400;
/** By then, what shows its tools to whoever points at it has done so. */
const SHOWN_MS = 200;

interface Point {
  at: number;
  x: number;
  y: number;
}

const NEVER: Point = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

let isOn = false;
/** The last press that has done anything. */
let last = { ...NEVER, control: null as Element | null };
/** Where the pointer is, and the control that lies there. */
let pointer = { x: 0, y: 0, control: null as Element | null };
/** Since when it rests there. No hand is quite still. */
let rest = NEVER;
/** Something else may lie there by now. */
let isChanged = false;
/** When another control has come there by itself. */
let slidAt = NEVER.at;
/** The press of the mouse that goes on was meant for something else, and so is the click that follows from it. */
let isMisplaced = false;

/** Of what has come under the pointer, browsers may tell only with its next movement, or with the press itself. */
export function guardPresses(): void {
  isOn = true;
  new MutationObserver(noteChange).observe(document, { childList: true, subtree: true });
  new PerformanceObserver(noteChange).observe({ type: "layout-shift" });
}

function noteChange(): void {
  if (isOn && !isChanged) requestAnimationFrame(lookUnder);
  isChanged = isOn;
}

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest(CONTROLS) : null;

const isAt = (point: Point, { clientX: x, clientY: y }: MouseEvent) =>
  Math.hypot(x - point.x, y - point.y) <= IN_PLACE_PX;

function lookUnder(at: number): void {
  if (!isChanged) return;
  isChanged = false;
  const { x, y, control: before } = pointer;
  pointer.control = controlAt(document.elementFromPoint(x, y));
  if (pointer.control === before) return;
  const isShown = before === null && at - rest.at < SHOWN_MS;
  slidAt = isShown || isOwnDoing(at) || lastDeed.isByFinger ? NEVER.at : at;
}

/** What has come to the pointer counts before what the pointer comes to. */
export function notePointer(event: MouseEvent): void {
  const { target, timeStamp: at, clientX: x, clientY: y } = event;
  lookUnder(at);
  if (!isAt(rest, event)) {
    rest = { at, x, y };
    slidAt = NEVER.at;
  }
  pointer = { x, y, control: controlAt(target) };
  noteChange();
}

/** Keys and programs click without a press, and open menus. */
const isByKey = ({ type, button, detail }: MouseEvent) =>
  type === "contextmenu" ? button !== 2 : type === "click" && detail === 0;

const isOnSlid = (event: MouseEvent) => event.timeStamp - slidAt < SEEN_MS && isAt(rest, event);

export function isMeantForBefore(event: MouseEvent): boolean {
  if (event.type === "mousedown") isMisplaced = isOn && (isOnSlid(event) || isSecondClick(event));
  return isMisplaced && !isByKey(event);
}

function isSecondClick(event: MouseEvent): boolean {
  const { target, timeStamp: at, clientX: x, clientY: y } = event;
  const control = controlAt(target);
  const isOther = control !== last.control || control?.matches(ONCE) === true;
  const isRepeated = control?.matches(REPEATED) && last.control?.matches(REPEATED);
  if (at - last.at < AT_ONCE_MS && isAt(last, event) && isOther && !isRepeated) return true;
  const isAbove = target instanceof Element && target.matches(ABOVE);
  last = isAbove ? { ...NEVER, control } : { control, at, x, y };
  return false;
}

/** What the last key began at, and when, if it has pressed that. The conversation around it may be left long before the next. */
let lastKey = { control: null as WeakRef<Element> | null, at: NEVER.at };

/** Held down or pressed twice, a key presses what the focus has gone on to. */
export function isSecondKey({ key, repeat, timeStamp: at }: KeyboardEvent): boolean {
  const { activeElement } = document;
  const isPress = key === "Enter" || key === " ";
  const isAgain = repeat ? key === "Enter" : isPress && at - lastKey.at < AT_ONCE_MS;
  const isElsewhere = activeElement !== lastKey.control?.deref() || activeElement?.matches(ONCE) === true;
  const answering = `${PRESSED}, ${key === "Enter" ? SENT : TICKED}`;
  if (isOn && isAgain && isElsewhere && (repeat || activeElement?.matches(answering))) {
    // Whoever goes on like that means no later one, either.
    lastKey.at = at;
    return true;
  }
  if (repeat) return false;
  lastKey = { control: activeElement && new WeakRef(activeElement), at: isPress ? at : NEVER.at };
  return false;
}

let isAnswering = false;

/** For what the app itself writes, such as an emoji that a key has chosen: that makes no second key meant. */
export function writeInAnswer(write: () => void): void {
  isAnswering = true;
  try {
    write();
  } finally {
    isAnswering = false;
  }
}

/** Something has been written since, perhaps by a password manager: the next key is meant for that. */
export function forgetLastKey(): void {
  if (!isAnswering) lastKey.at = NEVER.at;
}
