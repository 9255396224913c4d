/** What the person did last, noted once for everybody who asks. */
export const lastDeed = {
  /** What a mouse has pressed, and has left the focus at, since no message box was in reach then. */
  pressed: null as WeakRef<Element> | null,
  /** The text field that a mouse has taken the focus from last. */
  left: null as WeakRef<Element> | null,
  /** A button of the mouse is down: perhaps it marks words, or drags. */
  isPressing: false,
  /** By a finger, for which the focus in a text field opens a keyboard over half of the screen. */
  isByFinger: false,
  /** They step from one control to the next. */
  isStepping: false,
  /** They are in the middle of a text. */
  isTyping: false,
  /** They have come to another place, and chosen no field there yet. */
  hasMoved: false,
  /**
   * The place where they were writing went away by itself, which nobody notices at once. Those words are meant for nobody
   * else, and their spaces for no button: until they click or move on, nothing takes them.
   */
  isCutOff: false,
};

export function cutOff(): void {
  lastDeed.isCutOff = true;
}

export function goOnTyping(): void {
  lastDeed.isCutOff = false;
}

export function isLeftByMouse(focused: Element | null): boolean {
  return focused !== null && focused === lastDeed.pressed?.deref();
}
