/**
 * Many people click twice. The second click is meant for what they saw when they began, not for what the first one has
 * put in its place: a dialog would close as it opens, a call end as it begins, and the next person be let in as well.
 */
export const CONTROLS = "a, button, input, label, select, summary, textarea";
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

let isOn = false;
export function guardSecondPresses(): void {
  isOn = true;
}

/** The last press that has done anything. */
let last = { control: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };

/** Whether this press of the mouse is meant for what the last one has changed. */
export function isSecondClick({ target, timeStamp: at, clientX: x, clientY: y }: MouseEvent): boolean {
  const pressed = target instanceof Element ? target : null;
  const control = pressed?.closest(CONTROLS) ?? null;
  const isAgain = at - last.at < AT_ONCE_MS && Math.hypot(x - last.x, y - last.y) <= IN_PLACE_PX;
  const isOther = control !== last.control || control?.matches(ONCE) === true;
  if (isOn && isAgain && isOther && !(control?.matches(REPEATED) && last.control?.matches(REPEATED)))
    return true;
  if (pressed?.matches(ABOVE)) last.at = Number.NEGATIVE_INFINITY;
  else last = { control, at, x, y };
  return false;
}

/** The conversation around it may be left long before the next key. */
let begun: WeakRef<Element> | null = null;
/** When a key last pressed something. */
let pressedAt = Number.NEGATIVE_INFINITY;

/** Held down or pressed twice, a key presses what the focus has gone on to. */
export function isSecondKey({ key, repeat, timeStamp: at }: KeyboardEvent): boolean {
  const { activeElement } = document;
  const isPress = key === "Enter" || key === " ";
  const isAgain = repeat ? key === "Enter" : isPress && at - pressedAt < AT_ONCE_MS;
  const isElsewhere = activeElement !== begun?.deref() || activeElement?.matches(ONCE) === true;
  const answering = key === "Enter" ? `${PRESSED}, ${SENT}` : PRESSED;
  if (isOn && isAgain && isElsewhere && (repeat || activeElement?.matches(answering))) return true;
  if (repeat) return false;
  begun = activeElement && new WeakRef(activeElement);
  pressedAt = isPress ? at : Number.NEGATIVE_INFINITY;
  return false;
}

/** Something has been written since, perhaps by a password manager: the next key is meant for that. */
export function forgetLastKey(): void {
  pressedAt = Number.NEGATIVE_INFINITY;
}
