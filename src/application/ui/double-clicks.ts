/**
 * Many people click twice. The second click is meant for what they saw when they began, not for what the first one has
 * put in its place: a dialog would close as it opens, a call end as it begins, and the next person be let in as well.
 */
const CONTROLS = "a, button, input, label, select, summary, textarea";

const PRESSING: ReadonlySet<string> = new Set(["Enter", " "]);
/** What each of them answers. A row that is taken out of a form isn't gone before that is saved. */
const PRESSED = "a, button:not([data-removes]), summary";
const SENT = "input, textarea";
/** Each press makes one more, or takes the last one back. */
const ONCE = "[data-once]";
/** A press there only closes what lies above the place that was meant. */
const ABOVE = ".scrim, .menu-scrim";

/** What browsers count as a double click is only that of a steady hand. */
const AT_ONCE_MS = 500;
const IN_PLACE_PX = 6;

export function keepDoubleClicksInPlace(): void {
  /** The last press that has done anything. */
  let last = { control: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  let isMisplaced = false;
  const drop = (event: Event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener(
    "mousedown",
    (event) => {
      const { target, timeStamp: at, clientX: x, clientY: y } = event;
      const control = target instanceof Element ? target.closest(CONTROLS) : null;
      const isAgain = at - last.at < AT_ONCE_MS && Math.hypot(x - last.x, y - last.y) <= IN_PLACE_PX;
      isMisplaced = isAgain && (control !== last.control || control?.matches(ONCE) === true);
      if (isMisplaced) drop(event);
      else if (target instanceof Element && target.matches(ABOVE)) last.at = Number.NEGATIVE_INFINITY;
      else last = { control, at, x, y };
    },
    true,
  );
  // Keys and programs click without a press.
  window.addEventListener("click", (event) => isMisplaced && event.detail > 0 && drop(event), true);
  window.addEventListener("dblclick", (event) => isMisplaced && drop(event), true);
  // The conversation around it may be left long before the next key.
  let begun: WeakRef<Element> | null = null;
  /** When a key last pressed something. */
  let pressedAt = Number.NEGATIVE_INFINITY;
  window.addEventListener(
    "keydown",
    (event) => {
      const { activeElement } = document;
      const { key, repeat, timeStamp: at } = event;
      const isAgain = repeat ? key === "Enter" : PRESSING.has(key) && at - pressedAt < AT_ONCE_MS;
      const isElsewhere = activeElement !== begun?.deref() || activeElement?.matches(ONCE) === true;
      // Held down or pressed twice, a key presses what the focus has gone on to.
      const answering = key === "Enter" ? `${PRESSED}, ${SENT}` : PRESSED;
      if (isAgain && isElsewhere && (repeat || activeElement?.matches(answering))) return drop(event);
      if (repeat) return;
      begun = activeElement && new WeakRef(activeElement);
      pressedAt = PRESSING.has(key) ? at : Number.NEGATIVE_INFINITY;
    },
    true,
  );
}
