/** Where the message boxes stand, and how the focus comes into the one that is meant: none takes it by itself. */
import { type RefObject, useEffect, useEffectEvent } from "react";
import { wasLedAway } from "../../navigation/leaving";
import {
  arriveAt,
  isSettingsSection,
  type navigateTo,
  onHere,
  onRouteChange,
  parseRoute,
  routePath,
} from "../../navigation/routes";
import {
  callOffTyping,
  dropTyped,
  holdTyping,
  isComing,
  isComposingAhead,
  PATIENCE_MS,
  waitInField,
} from "./coming";
import { dialogFocusStack, openMenus } from "./focus";
import { areaAround, isInText } from "./focus-stops";
import { afterDrawing, goOn, goOnInScreen, isFocusFree, isLeftByMouse } from "./held-focus";
import { lastDeed } from "./last-deed";
import { isSame, type Place, sideAfter, whoGets } from "./who-gets";

interface MessageBox extends Place {
  /** Where nobody can write, what says so. */
  field: RefObject<HTMLElement | null>;
  /** For now a letter does something else, such as being held to talk. */
  isShy: () => boolean;
}

let boxes: readonly MessageBox[] = [];
/** The place that is open. */
let here: Place = parseRoute(window.location.pathname);
/** Where the person speaks: there, or in the channel beside an open thread. */
let side = here;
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
    if (isSame(box, here)) stopWaiting();
    settle();
    return () => {
      boxes = boxes.filter((other) => other !== box);
    };
  }, [field, conversationId, threadRoot]);
}

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";

const fieldOf = (place: Place) => boxes.find((box) => isSame(box, place))?.field.current;
export const boxAt = (element: Element | null) => boxes.find(({ field }) => field.current === element);

/** The person has pressed this, or come to it by keys or with a screen reader. */
export function speakAt(element: Element): void {
  const area = areaAround(element);
  const beside = boxes.filter(({ field }) => area !== undefined && areaAround(field.current) === area);
  const field = fieldOf(side);
  const hasWords = field instanceof HTMLTextAreaElement && field.value !== "";
  side = sideAfter(beside, side, hasWords);
}

/**
 * They have written in a message box, or pressed it or one of its own buttons. Whoever comes there by keys may be on the way
 * past it.
 */
export function chooseBox(element: Element): void {
  const around = element.closest(".composer");
  side = boxes.find(({ field }) => field.current && around?.contains(field.current)) ?? side;
}

/** For whoever answers what was said there. */
export function speakIn(place: Place): void {
  side = place;
  fieldOf(place)?.focus();
}

const isReachable = ({ field: { current } }: MessageBox) =>
  current !== null &&
  !current.matches(":disabled") &&
  current.getClientRects().length > 0 &&
  !current.closest("[inert]") &&
  (document.fullscreenElement?.contains(current) ?? true);

export function whoGetsNow() {
  const { isCutOff, cameAt } = lastDeed;
  return whoGets({
    isCutOff,
    isComing: isComing(),
    isCovered: dialogFocusStack.length > 0 || openMenus.size > 0,
    boxes: boxes.filter(isReachable),
    side,
    // However slow the service is: whoever has just come to a place means nobody else.
    isNew: cameAt !== null && performance.now() - cameAt < PATIENCE_MS,
  });
}

/** Whether there is a message box that is meant. It has the focus then, but for whoever is in the middle of a search. */
export function leadToBox(isTextLeft = true): boolean {
  const isMarking = window.getSelection()?.isCollapsed === false && !isInText();
  const isMouse = window.matchMedia(MOUSE_QUERY).matches && !lastDeed.isByFinger;
  if (isMarking || !isMouse || isComposingAhead()) return false;
  const taker = whoGetsNow();
  if (typeof taker === "string" || taker.isShy()) return false;
  if (!isTextLeft && isInText() && !boxAt(document.activeElement)) return true;
  taker.field.current?.focus({ preventScroll: true });
  return true;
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
  const there = here;
  return (focused) => {
    const box = boxAt(focused);
    return box !== undefined && isSame(box, there) && isSame(there, here);
  };
}

/** What is typed waits for the message box of this place, but not for long: perhaps there is none. */
function waitForBox(): () => void {
  stopWaiting();
  const stop = holdTyping(atBoxHere());
  setTimeout(stop, PATIENCE_MS);
  stopWaiting = stop;
  return stop;
}

/** For a letter that is typed elsewhere meanwhile, such as at a button that was pressed on the way. */
export function waitOn(): void {
  if (isComing()) waitInField();
  else waitForBox();
}

/** Resolves with false where they stay for what they were writing. */
export type GoTo = (...there: Parameters<typeof navigateTo>) => unknown;

/** The way to another place that the person has taken last, and where it has led them. */
let way: { path?: string } | null = null;

const isOnWay = () => way?.path === window.location.pathname;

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
  const own: typeof way = {};
  way = own;
  let arrival = Promise.resolve(true);
  const goTo: GoTo = (route, replace) => {
    if (way !== own) return false;
    own.path = routePath(route);
    arrival = arriveAt(own.path, replace);
    return arrival;
  };
  try {
    if ((await move(goTo)) !== false && (await arrival)) isThere = atBoxHere();
  } finally {
    goOn();
    if (way === own) way = null;
  }
  // Perhaps the box was there first.
  settle();
}

/** For what still covers the place to which somebody goes back. */
export function useTypingAhead(isLeaving: boolean): void {
  useEffect(() => {
    // Whoever was typing here hasn't noticed yet.
    if (!isLeaving || lastDeed.typedAt !== null) return;
    const there = here;
    // Beside a thread, they may have been writing in its channel.
    return holdTyping((focused) => isSame(there, here) && boxAt(focused) !== undefined);
  }, [isLeaving]);
}

onRouteChange(() => {
  const { section, conversationId, threadRoot } = parseRoute(window.location.pathname);
  // Without a conversation, each address is a screen of its own.
  const isOther = conversationId === null || conversationId !== here.conversationId;
  const isThread = threadRoot !== null && threadRoot !== here.threadRoot;
  if ((isOther || isThread) && !isOnWay() && !wasLedAway()) leaveWay();
  // They open above the place, and leave it as it is.
  if (isSettingsSection(section)) return;
  here = { conversationId, threadRoot };
  if (!wasLedAway()) Object.assign(lastDeed, { typedAt: null, isCutOff: false });
  // From a thread back to its conversation, the focus returns to where it was.
  if (isOther || isThread) arrive();
  else if (threadRoot === null) side = here;
});
onHere(() => {
  if (wasLedAway() || isSettingsSection(parseRoute(window.location.pathname).section)) return;
  if (!isOnWay()) leaveWay();
  arrive();
});

function arrive(): void {
  side = here;
  // They have left before it was there.
  if (!isComing()) dropTyped();
  lastDeed.cameAt = performance.now();
  // What is typed from here on is for the thread: whoever writes in its conversation says so by a click.
  const stop = here.threadRoot === null ? () => {} : waitForBox();
  // By then it is drawn, or says that it is still coming.
  afterDrawing(() => {
    stop();
    settle();
    // Perhaps nobody writes there.
    goOnInScreen();
  });
}
