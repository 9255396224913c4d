/**
 * A timeline holds hundreds of controls. Tab passes them by, and stops only at those of the message that the arrow keys
 * have led to.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useRef } from "react";
import { FOCUSABLE_SELECTOR } from "../../application/ui/keys/focus-stops";

const STOPS = `${FOCUSABLE_SELECTOR}, [controls], iframe`;
/** Else what stands above the first message. */
const MESSAGE = ".message-row";
const TOOLBAR = '[role="toolbar"]';

interface TabWay {
  pressKey: (event: KeyboardEvent<HTMLElement>) => void;
  /** Stands right behind the timeline. */
  end: ReactNode;
}

export function useTabWay(timeline: RefObject<HTMLElement | null>): TabWay {
  const end = useRef<HTMLSpanElement>(null);
  const isLeaving = useRef(false);

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const { key, shiftKey, target, currentTarget: log } = event;
    // A dialog that a message has opened lies elsewhere in the page, yet its keys arrive here too.
    if (key !== "Tab" || !(target instanceof HTMLElement) || !log.contains(target)) return;
    const place = target.closest<HTMLElement>(`${MESSAGE}, .message-list-content > *`);
    if (!place) {
      // Where nothing has been said yet, the browser goes on to what stands there instead, if that can be pressed.
      const hasWayIn = log.querySelector(MESSAGE) === null && neighbourOf(log, log, 1) !== undefined;
      if (!shiftKey && !hasWayIn) leave();
      return;
    }
    const next = neighbourOf(target, place, shiftKey ? -1 : 1);
    if (next) next.focus();
    else if (!shiftKey) return leave();
    else (target !== place && place.matches(MESSAGE) ? place : log).focus({ preventScroll: true });
    event.preventDefault();
  };
  /** The browser takes the step itself, from the end of the timeline. */
  const leave = () => {
    isLeaving.current = true;
    end.current?.focus({ preventScroll: true });
    isLeaving.current = false;
  };
  const turnBack = () => {
    if (!isLeaving.current) timeline.current?.focus({ preventScroll: true });
  };
  return {
    pressKey,
    // biome-ignore lint/a11y/noStaticElementInteractions: it does nothing but hand the focus on
    // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever comes back by Tab is led on to the timeline itself
    end: <span ref={end} tabIndex={0} onFocus={turnBack} />,
  };
}

/** The next control of the same place. A toolbar is one stop: the arrow keys lead along it. */
function neighbourOf(from: HTMLElement, place: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const stopOf = (element: HTMLElement) => element.closest(TOOLBAR) ?? element;
  const side = step > 0 ? Node.DOCUMENT_POSITION_FOLLOWING : Node.DOCUMENT_POSITION_PRECEDING;
  // Where the focus is need not be a stop itself, such as the place of a film that was just closed.
  const isBeyond = (control: HTMLElement) =>
    stopOf(control) !== stopOf(from) && (from.compareDocumentPosition(control) & side) > 0;
  const controls = [...place.querySelectorAll<HTMLElement>(STOPS)].filter(
    (control) => control.tabIndex >= 0 && control.getClientRects().length > 0 && isBeyond(control),
  );
  const next = controls.at(step > 0 ? 0 : -1);
  return next && controls.find((control) => stopOf(control) === stopOf(next));
}
