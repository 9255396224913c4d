/** Where the message boxes stand, and how the focus comes into the one that is meant: none takes it by itself. */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { wasLedAway } from "../../navigation/leaving";
import { isSettingsSection, navigateTo, onRouteChange, parseRoute } from "../../navigation/routes";
import { callOffTyping, dropTyped, holdTyping, isComing, isComposingAhead } from "./coming";
import { dialogFocusStack, openMenus } from "./focus";
import { areaAround, isInText } from "./focus-stops";
import { afterDrawing, goOn, isFocusFree, isLeftByMouse } from "./held-focus";
import { lastDeed } from "./last-deed";
import { chosenBy, isSame, type Place, whoGets } from "./who-gets";

interface MessageBox extends Place {
  /** Where nobody can write, what says so. */
  field: RefObject<HTMLElement | null>;
  /** For now a letter does something else, such as being held to talk. */
  isShy: () => boolean;
}

let boxes: readonly MessageBox[] = [];
let chosen: Place | null = null;
/** For whoever has come to a place before its message box. */
let stopWaiting = () => {};

export function useMessageBox(
  field: MessageBox["field"],
  { conversationId, threadRoot }: Place,
  isShy = () => false,
): void {
  const isShyNow = useEffectEvent(isShy);
  useEffect(() => {
    const box = { field, conversationId, threadRoot, isShy: () => isShyNow() };
    boxes = [...boxes, box];
    if (document.activeElement === field.current) chosen = box;
    if (isSame(box, place)) stopWaiting();
    settle();
    return () => {
      boxes = boxes.filter((other) => other !== box);
    };
  }, [field, conversationId, threadRoot]);
}

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";
/** However slow the service is: whoever has just come to a place means nobody else. */
const NEW_MS = 3000;

const boxAt = (element: Element | null) => boxes.find(({ field }) => field.current === element);

/** The person writes there from here on. */
export function chooseBox(focused: Element): void {
  chosen = boxAt(focused) ?? chosen;
}

/** Such as a message, or a button beside it. */
export function choosePressed(pressed: Element): void {
  const area = areaAround(pressed);
  const beside = boxes.filter(({ field }) => area !== undefined && areaAround(field.current) === area);
  const current = chosen ?? place;
  const field = boxes.find((box) => isSame(box, current))?.field.current;
  chosen = chosenBy(beside, current, field instanceof HTMLTextAreaElement && field.value !== "");
}

const isReachable = ({ field: { current } }: MessageBox) =>
  current !== null &&
  !current.matches(":disabled") &&
  current.getClientRects().length > 0 &&
  !current.closest("[inert]") &&
  (document.fullscreenElement?.contains(current) ?? true);

let place: Place = parseRoute(window.location.pathname);

export function whoGetsNow() {
  const { isCutOff, cameAt } = lastDeed;
  return whoGets({
    isCutOff,
    isComing: isComing(),
    isCovered: dialogFocusStack.length > 0 || openMenus.size > 0,
    boxes: boxes.filter(isReachable),
    chosen,
    place,
    isNew: cameAt !== null && performance.now() - cameAt < NEW_MS,
  });
}

/** Whether there is a message box that is meant. It has the focus then, but for whoever is in the middle of a search. */
export function leadToBox(isTextLeft = true): boolean {
  const selection = window.getSelection();
  const isMarking = selection?.isCollapsed === false && !isInText();
  const isMouse = window.matchMedia(MOUSE_QUERY).matches && !lastDeed.isByFinger;
  if (isMarking || !isMouse || isComposingAhead()) return false;
  const taker = whoGetsNow();
  if (typeof taker === "string" || taker.isShy()) return false;
  if (!isTextLeft && isInText() && !boxAt(document.activeElement)) return true;
  if (!isInText() && selection?.rangeCount) clicked = selection.getRangeAt(0).cloneRange();
  taker.field.current?.focus({ preventScroll: true });
  return true;
}

/** Where somebody has clicked into what was said, before the message box took the focus. */
let clicked: Range | null = null;

/** A press with Shift marks all that is between the two. */
export function markFromClicked(): void {
  if (clicked && isInText()) window.getSelection()?.collapse(clicked.startContainer, clicked.startOffset);
}

/** Where nothing has the focus that anybody wants there, or somebody has just come to another place. */
export function settle(): void {
  const isLeft = isFocusFree() || isLeftByMouse() || lastDeed.cameAt !== null;
  if (isLeft && !lastDeed.isPressing) leadToBox();
}

export function settleSoon(): void {
  afterDrawing(() => {
    goOn();
    settle();
  });
}

/** The message box of the place that is open now, for as long as it is. */
function atBoxHere(): (focused: Element) => boolean {
  const here = place;
  return (focused) => {
    const box = boxAt(focused);
    return box !== undefined && isSame(box, here) && isSame(here, place);
  };
}

/** What is typed waits for the message box of this place, but not for long: perhaps there is none. */
export function waitForBox(): () => void {
  stopWaiting();
  const stop = holdTyping(atBoxHere());
  setTimeout(stop, NEW_MS);
  stopWaiting = stop;
  return stop;
}

export type GoTo = typeof navigateTo;

/** The way to another place that the person has taken last, as long as it takes. */
let way: GoTo | null = null;

/** They have set out for somewhere else since, and what they typed on the way isn't meant for that. */
function leaveWay(): void {
  if (way) callOffTyping();
  way = null;
}

/**
 * For ways to another place that take a while: what is typed meanwhile is for the message box there, and not for whoever is
 * open. The move leads there by `goTo`, which does nothing once the person has gone elsewhere. False says that it leads
 * nowhere. Fails as the move does.
 */
export async function typeAhead(move: (goTo: GoTo) => Promise<unknown>): Promise<void> {
  leaveWay();
  let isThere = (_focused: Element) => false;
  const goOn = holdTyping((focused) => isThere(focused));
  const goTo: GoTo = (...there) => {
    if (way !== goTo) return;
    way = null;
    navigateTo(...there);
    way = goTo;
    // Perhaps it was open already, and they were writing beside it.
    chosen = place;
  };
  way = goTo;
  try {
    if ((await move(goTo)) !== false) isThere = atBoxHere();
  } finally {
    goOn();
    if (way === goTo) way = null;
  }
  // Perhaps the box was there first.
  settle();
}

/** For what still covers the place to which somebody goes back. */
export function useTypingAhead(isLeaving: boolean): void {
  useEffect(() => {
    // Whoever was typing here hasn't noticed yet.
    if (!isLeaving || lastDeed.typedAt !== null) return;
    const here = place;
    // Beside a thread, they may have been writing in its channel.
    return holdTyping((focused) => isSame(here, place) && boxAt(focused) !== undefined);
  }, [isLeaving]);
}

onRouteChange(() => {
  const { section, conversationId, threadRoot } = parseRoute(window.location.pathname);
  const isOther = conversationId !== place.conversationId;
  const isThread = threadRoot !== null && threadRoot !== place.threadRoot;
  if ((isOther || isThread) && !wasLedAway()) leaveWay();
  // They open above the place, and leave it as it is.
  if (isSettingsSection(section)) return;
  place = { conversationId, threadRoot };
  if (!wasLedAway()) Object.assign(lastDeed, { typedAt: null, isCutOff: false });
  // From a thread back to its conversation, the focus returns to where it was.
  if (!isOther && !isThread) return;
  // They have left before it was there.
  if (!isComing()) dropTyped();
  lastDeed.cameAt = performance.now();
  chosen = null;
  if (!isThread) return;
  // What is typed from here on is for the thread: whoever writes in its conversation says so by a click.
  const stop = waitForBox();
  // By then it is drawn, or says that it is still coming.
  afterDrawing(() => {
    stop();
    settle();
  });
});
