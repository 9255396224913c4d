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
  /** Where they have written or pressed something since they came here. */
  chosen: Place | null;
  place: Place;
  /** They have only just come to this place. */
  isNew: boolean;
}

/** "focused" is whatever has the focus; the letters of "coming" wait, and those of "nobody" are dropped. */
export function whoGets<Box extends Place>(moment: Moment<Box>): Box | "focused" | "coming" | "nobody" {
  const { boxes, chosen, place, isNew } = moment;
  if (moment.isComing) return "coming";
  if (moment.isCutOff) return "nobody";
  if (moment.isCovered) return "focused";
  const known = chosen && boxes.find((box) => isSame(box, chosen));
  if (known) return known;
  // Beside the thread they speak in its channel, whose box is back after that.
  if (chosen?.threadRoot === null && place.threadRoot !== null) return "focused";
  // Never the channel's in place of its thread's: all would read it.
  const meant = boxes.find((box) => isSame(box, place));
  if (meant) return meant;
  return isNew && place.conversationId !== null ? "coming" : "focused";
}

/**
 * Which box is chosen by a press beside some. One that holds words keeps the keys. And nobody is led from a thread to its
 * channel, where all would read them, but by a click into that box itself.
 */
export function chosenBy(beside: readonly Place[], current: Place, hasWords: boolean): Place {
  const [side = current] = beside;
  const isThere = beside.some((box) => isSame(box, current));
  const isLeavingThread = current.threadRoot !== null && side.threadRoot === null;
  return isThere || hasWords || isLeavingThread ? current : side;
}

/**
 * What a key does where no text field has the focus and nobody else has answered it. At a control, a space or an Enter is a
 * press as ever. Only in the middle of words that found nobody does it belong to them.
 */
export function meaningOf(key: string, isLetter: boolean, isInWords: boolean): "text" | "press" | "end" {
  if (key === "Enter" && isInWords) return "end";
  return isLetter && (key !== " " || isInWords) ? "text" : "press";
}
