/**
 * Who gets what somebody types: the message box of the place that they have opened, or have pressed something in. It has the
 * focus after that, and letters that find no text field lead there. What others do never chooses a box.
 */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { wasLedOn } from "../../navigation/leaving";
import {
  arriveAt,
  isSettingsSection,
  type navigateTo,
  onHere,
  onRouteChange,
  parseRoute,
  routePath,
} from "../../navigation/routes";
import { hasMouse } from "../viewport";
import { dialogFocusStack, openMenus, whenUncovered } from "./focus";
import { areaAround, isWriting, takesText } from "./focus-stops";

/** As the address names it. */
export interface Place {
  conversationId: string | null;
  threadRoot: string | null;
}

interface MessageBox extends Place {
  field: RefObject<HTMLTextAreaElement | null>;
  /** For now a letter does something else, such as being held to talk. */
  isShy: () => boolean;
}

const NOWHERE: Place = { conversationId: null, threadRoot: null };

const PAUSE_MS = 2000;

const boxes = new Set<MessageBox>();
/** Where the person speaks. It may be gone: then nobody hears them until they choose another place. */
let side: Place = parseRoute(window.location.pathname);
/** When the last letter came, unless they have pressed or opened something since. */
let typedAt = Number.NEGATIVE_INFINITY;
/** Whoever the words were meant for is gone, and so is what follows without a pause. */
let isForNobody = false;

const boxOf = (place: Place) =>
  [...boxes].find(
    (box) => box.conversationId === place.conversationId && box.threadRoot === place.threadRoot,
  );

const boxWithFocus = () => [...boxes].find(({ field }) => field.current === document.activeElement);

const isCovered = () =>
  dialogFocusStack.length > 0 || openMenus.size > 0 || Boolean(document.fullscreenElement);

/** It was asked for while something lay above the place. */
let isOwed = false;
/** They are leaving that by the mouse, Escape or "Cancel". */
let isLeaving = false;
/** What stood in the box when a call or a deletion closed otherwise: another Enter right after that isn't meant for it. */
let draft = { text: "", at: 0 };
const ENDS = ".hang-up, .dialog-foot > .danger";

/** Until that box is there, no other one hears what is typed. */
function focusBox(): void {
  isOwed = isCovered();
  if (isOwed) return;
  const box = boxOf(side);
  if (!box) boxWithFocus()?.field.current?.blur();
  else if (!box.isShy() && hasMouse()) box.field.current?.focus({ preventScroll: true });
}

export function useMessageBox(field: MessageBox["field"], place: Place, isShy: () => boolean): void {
  const { conversationId, threadRoot } = place;
  const isShyNow = useEffectEvent(isShy);
  useEffect(() => {
    const box = { field, conversationId, threadRoot, isShy: () => isShyNow() };
    boxes.add(box);
    if (boxOf(side) === box && document.activeElement === document.body) focusBox();
    return () => void boxes.delete(box);
  }, [field, conversationId, threadRoot]);
}

/** For whoever answers what was said there. */
export function speakIn(place: Place): void {
  side = place;
  boxOf(place)?.field.current?.focus();
}

/**
 * Chooses the box beside what was pressed, but for whoever is in the middle of a message. And nobody is led from a thread to
 * its channel, where all would read them, but by that box itself.
 */
function speakAt(element: Element | null): void {
  const own = element?.closest(".composer");
  const around = own ?? areaAround(element);
  const beside = [...boxes].find(({ field }) => around?.contains(field.current));
  if (!beside) return;
  const isInThread = side.threadRoot !== null && side.conversationId === beside.conversationId;
  const isLeavingThread = isInThread && beside.threadRoot === null;
  if (own || !(isLeavingThread || boxOf(side)?.field.current?.value)) side = beside;
}

/** They do something with the arrow keys, for whoever has just pressed them. */
const STEERED = 'input[type="range"], [controls]';

const isInField = () => takesText(document.activeElement);
const isWritingElsewhere = () => isInField() && !boxWithFocus();
/** A letter chooses something there, or is written. */
const isHeard = () => isInField() || document.activeElement?.matches("select") === true;

window.addEventListener(
  "mousedown",
  (event) => {
    isLeaving = isCovered();
    // As on some systems, a button takes the focus from no text field.
    const isButton = event.target instanceof Element && event.target.closest("button") !== null;
    if (isButton && isInField() && !isLeaving) event.preventDefault();
  },
  { capture: true },
);

for (const name of ["click", "contextmenu"] as const) {
  window.addEventListener(
    name,
    ({ target, detail, button }) => {
      typedAt = Number.NEGATIVE_INFINITY;
      draft.text = "";
      if (!(target instanceof Element) || isCovered()) return;
      speakAt(target);
      // Keys press, too, and go on from there.
      const isByMouse = detail > 0 || button === 2;
      const isMarking = window.getSelection()?.isCollapsed === false;
      if (isByMouse && !isMarking && !isWritingElsewhere() && !target.closest(STEERED)) focusBox();
    },
    { capture: true },
  );
}

/**
 * After something has closed, or has led nowhere. In the middle of words that was by itself, such as a call that the others
 * have ended: the rest isn't for the place below.
 */
function comeBack(isToBox: boolean): void {
  isForNobody = performance.now() - typedAt < PAUSE_MS;
  if (isForNobody) boxWithFocus()?.field.current?.blur();
  else if (isToBox && !isWritingElsewhere()) focusBox();
}
whenUncovered.add((closed) => {
  const hasEnded = !isLeaving && closed.querySelector(ENDS) !== null;
  draft = { text: (hasEnded && boxWithFocus()?.field.current?.value) || "", at: performance.now() };
  // The focus may have been given back to another box.
  comeBack(isOwed);
});

const CONTROLS = "a, button, summary, input";

// In the middle of words a space or an Enter presses nothing that has come to have the focus, and nor does one that is held.
// Nor does an Enter send what it wasn't meant for.
window.addEventListener(
  "keydown",
  (event) => {
    const { key, shiftKey, timeStamp } = event;
    isLeaving = key === "Escape" || document.activeElement?.matches(".secondary") === true;
    const isPress = (key === " " || key === "Enter") && document.activeElement?.matches(CONTROLS);
    const isAmidWords = timeStamp - typedAt < PAUSE_MS;
    // Shift only leads to the next letter.
    if (!isWriting(event) && key !== "Shift") typedAt = Number.NEGATIVE_INFINITY;
    const isDraft = draft.text !== "" && boxWithFocus()?.field.current?.value === draft.text;
    const isStray = isDraft && key === "Enter" && !shiftKey && timeStamp - draft.at < PAUSE_MS;
    // Whoever insists means it.
    if (isStray && !event.repeat) draft.text = "";
    if (!isStray && (!isPress || !(isAmidWords || event.repeat) || isHeard())) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  },
  { capture: true },
);

// After everybody else: a key that has done something isn't typed.
window.addEventListener("keydown", (event) => {
  // A space presses what has the focus.
  if (event.defaultPrevented || event.key === " " || !isWriting(event)) return;
  isForNobody &&= event.timeStamp - typedAt < PAUSE_MS;
  typedAt = event.timeStamp;
  if (isForNobody || isCovered()) return;
  // A whole screen has the focus by the app's doing.
  speakAt(document.activeElement?.parentElement ?? null);
  if (!isInField()) boxOf(side)?.field.current?.focus({ preventScroll: true });
});

/** The person has gone there, or asked for it again. */
function arrive(isAgain: boolean): void {
  const { section, conversationId, threadRoot } = parseRoute(window.location.pathname);
  // They open above the place, and leave it as it is. And whoever was led out of a conversation hasn't chosen the next one.
  if (isSettingsSection(section) || (wasLedOn() && side.conversationId !== null)) return;
  const isOther = conversationId !== side.conversationId || ![null, side.threadRoot].includes(threadRoot);
  const isNew = isAgain || isOther;
  side = { conversationId, threadRoot };
  typedAt = Number.NEGATIVE_INFINITY;
  if (isNew) focusBox();
  // By then it is drawn, and what has led there is closed. From a panel, the focus goes back to where it was.
  const settle = () => (isNew || document.activeElement === document.body) && focusBox();
  requestAnimationFrame(() => setTimeout(settle));
}
onRouteChange(() => arrive(false));
onHere(() => arrive(true));

/** Resolves with false where they stay for what they were writing. */
export type GoTo = (...there: Parameters<typeof navigateTo>) => unknown;

/**
 * For ways to another place that wait for the service: what is typed meanwhile is for nobody. Whoever has gone elsewhere by
 * then, or has opened something in place of what leads there, stays with that. Fails as the move does.
 */
export async function goThere(move: (goTo: GoTo) => Promise<unknown>): Promise<void> {
  const before = side;
  let { pathname } = window.location;
  const level = Math.max(0, dialogFocusStack.length - 1);
  const start = dialogFocusStack[level];
  const goTo: GoTo = (route, replace) => {
    const opened = dialogFocusStack[level];
    if (window.location.pathname !== pathname || (opened && opened !== start)) return false;
    pathname = routePath(route);
    return arriveAt(pathname, replace);
  };
  side = NOWHERE;
  focusBox();
  try {
    await move(goTo);
  } catch (error) {
    // Who types on hasn't seen that yet.
    typedAt = performance.now();
    throw error;
  } finally {
    // It has led nowhere.
    if (side === NOWHERE) {
      side = before;
      comeBack(true);
    }
  }
}
