/** What the person did last, noted once for everybody who asks. */
export const lastDeed = {
  at: Number.NEGATIVE_INFINITY,
  /** What they have pressed last by mouse or finger, unless they have gone on by keys. */
  pressed: null as WeakRef<Element> | null,
  /** Where they have clicked into a text that is only read. The browser forgets it once a text field has the focus. */
  clicked: null as Range | null,
  /** A button of the mouse is down: perhaps it marks words, or drags. */
  isPressing: false,
  /** By a finger, for which the focus in a text field opens a keyboard over half of the screen. */
  isByFinger: false,
  /** They step from one control to the next. */
  isStepping: false,
  /** In the middle of a text, when its last letter came. Whatever else they do ends the text. */
  typedAt: null as number | null,
  /** When they came to another place, until they choose a field there. */
  cameAt: null as number | null,
  /**
   * The place where they were writing went away by itself, which nobody notices at once. Those words are meant for nobody
   * else, and their spaces for no button: until they click or move on, nothing takes them.
   */
  isCutOff: false,
};

const OWN_MS = 700;

/** What their own press, key or wheel has moved is no surprise. */
export function isOwnDoing(now = performance.now()): boolean {
  return now - lastDeed.at < OWN_MS;
}

export function cutOff(): void {
  lastDeed.isCutOff = true;
}

export function goOnTyping(): void {
  lastDeed.isCutOff = false;
}

/** They have chosen where they are. */
export function settleDown(): void {
  Object.assign(lastDeed, { cameAt: null, isCutOff: false });
}
