/**
 * Presses that are meant for what stood there before: the second of two that follow each other at once, and one on what has
 * just slid under a pointer at rest. A dialog would close as it opens, a call end as it begins, and the next person be let in
 * as well.
 */
import { isOwnDoing, lastDeed } from "./last-deed";

const CONTROLS = "a, button, input, label, select, summary, textarea";
/**
 * Somebody works through a list by it, and no press of it does harm. Nor is a row that is taken out of a form gone before
 * that is saved.
 */
const REPEATED = "[data-repeated], [data-removes]";
/** What a key answers. */
const PRESSED = `a, button:not(${REPEATED}), summary`;
const SENT = "input, textarea";
/** Each press makes one more, or takes the last one back. */
const ONCE = "[data-once]";
/** A press there only closes what lies above the place that was meant. */
const ABOVE = ".scrim, .menu-scrim";

/** What browsers count as a double click is only that of a steady hand. */
const AT_ONCE_MS = 500;
const IN_PLACE_PX = 6;
const SEEN_MS = 400;

interface Point {
  at: number;
  x: number;
  y: number;
}

const NEVER: Point = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

let isOn = false;
/** The last press that has done anything. */
let last = { ...NEVER, control: null as Element | null };
/** Where another control has last come under the pointer by itself. */
let slid = NEVER;
/** The press of the mouse that goes on was meant for something else, and so is the click that follows from it. */
let isMisplaced = false;

/** Browsers tell of what has slid with the next frame, and a page at rest draws none by itself. */
export function guardPresses(): void {
  isOn = true;
  new PerformanceObserver(() => requestAnimationFrame(() => {})).observe({ type: "layout-shift" });
}

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? target.closest(CONTROLS) : null;

const isJustAt = (point: Point, { timeStamp, clientX: x, clientY: y }: MouseEvent, howLong: number) =>
  timeStamp - point.at < howLong && Math.hypot(x - point.x, y - point.y) <= IN_PLACE_PX;

export function notePointer(event: MouseEvent): void {
  const { type, target, relatedTarget, timeStamp: at, clientX: x, clientY: y } = event;
  // After a movement of the hand, browsers tell of it as well, with the same time.
  if (type === "mousemove") slid = at === slid.at ? NEVER : slid;
  else if (controlAt(target) !== controlAt(relatedTarget))
    slid = isOwnDoing(at) || lastDeed.isByFinger ? NEVER : { at, x, y };
}

/** Keys and programs click without a press, and open menus. */
const isByKey = ({ type, button, detail }: MouseEvent) =>
  type === "contextmenu" ? button !== 2 : type === "click" && detail === 0;

export function isMeantForBefore(event: MouseEvent): boolean {
  if (event.type === "mousedown")
    isMisplaced = isOn && (isJustAt(slid, event, SEEN_MS) || isSecondClick(event));
  return isMisplaced && !isByKey(event);
}

function isSecondClick(event: MouseEvent): boolean {
  const { target, timeStamp: at, clientX: x, clientY: y } = event;
  const control = controlAt(target);
  const isOther = control !== last.control || control?.matches(ONCE) === true;
  const isRepeated = control?.matches(REPEATED) && last.control?.matches(REPEATED);
  if (isJustAt(last, event, AT_ONCE_MS) && isOther && !isRepeated) return true;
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
  const answering = key === "Enter" ? `${PRESSED}, ${SENT}` : PRESSED;
  if (isOn && isAgain && isElsewhere && (repeat || activeElement?.matches(answering))) return true;
  if (repeat) return false;
  lastKey = { control: activeElement && new WeakRef(activeElement), at: isPress ? at : NEVER.at };
  return false;
}

/** Something has been written since, perhaps by a password manager: the next key is meant for that. */
export function forgetLastKey(): void {
  lastKey.at = NEVER.at;
}
