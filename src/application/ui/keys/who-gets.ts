/** Who gets what somebody types outside of any text field. The first line that fits decides. */

/** As the address names it. */
export interface Place {
  conversationId: string | null;
  threadRoot: string | null;
}

export function isSame(one: Place, other: Place): boolean {
  return one.conversationId === other.conversationId && one.threadRoot === other.threadRoot;
}

export interface Moment<Box extends Place> {
  isCutOff: boolean;
  /** What they asked for is still being loaded. */
  isComing: boolean;
  /** A dialog or a menu lies above the page. */
  isCovered: boolean;
  /** The message boxes in reach. */
  boxes: readonly Box[];
  /** Where they speak: at the place that is open, or in the channel beside an open thread. */
  side: Place;
  /** They have only just come there. */
  isNew: boolean;
}

/** "focused" is whatever has the focus; the letters of "coming" wait, and those of "nobody" are dropped. */
export function whoGets<Box extends Place>(moment: Moment<Box>): Box | "focused" | "coming" | "nobody" {
  const { side } = moment;
  // A question on the way there is answered first.
  if (moment.isComing && !moment.isCovered) return "coming";
  if (moment.isCutOff) return "nobody";
  if (moment.isCovered) return "focused";
  // No other will do: in the channel's, all would read what is meant for the thread.
  const meant = moment.boxes.find((box) => isSame(box, side));
  return meant ?? (moment.isNew && side.conversationId !== null ? "coming" : "focused");
}

/**
 * Where they speak once they have pressed something, or come to it by keys, beside these boxes. One that holds words keeps
 * the keys. And nobody is led from a thread to its channel, where all would read them, but by that box itself.
 */
export function sideAfter(beside: readonly Place[], side: Place, hasWords: boolean): Place {
  const [other = side] = beside;
  const isThere = beside.some((box) => isSame(box, side));
  const isLeavingThread = side.threadRoot !== null && other.threadRoot === null;
  return isThere || hasWords || isLeavingThread ? side : other;
}

/**
 * What a key is for, where somebody has clicked into the messages and typed nothing since: the one that was clicked, all of
 * them, or the text that has the focus.
 */
export function targetOf(combo: string | null, isTextEmpty: boolean): "message" | "messages" | "text" {
  if (combo === null) return "text";
  if (/^(ArrowUp|ArrowDown|ContextMenu|Shift\+F10)$/.test(combo)) return "message";
  return /^Page/.test(combo) || (isTextEmpty && /^(Home|End)$/.test(combo)) ? "messages" : "text";
}

/**
 * What a key does where no text field has the focus and nobody else has answered it. At a control, a space or an Enter is a
 * press as ever. Only in the middle of words that found nobody does it belong to them.
 */
export function meaningOf(key: string, isLetter: boolean, isInWords: boolean): "text" | "press" | "end" {
  if (key === "Enter" && isInWords) return "end";
  return isLetter && (key !== " " || isInWords) ? "text" : "press";
}
