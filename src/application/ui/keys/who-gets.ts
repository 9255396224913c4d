/** Who gets what somebody types outside of any text field. The first line that fits decides. */

/** As the address names it. */
export interface Place {
  conversationId: string | null;
  threadRoot: string | null;
}

export interface Moment<Box extends Place> {
  isCutOff: boolean;
  /** What they asked for is still being loaded. */
  isComing: boolean;
  /** A dialog or a menu lies above the page. */
  isCovered: boolean;
  /** The message boxes in reach. */
  boxes: readonly Box[];
  /** The one that they have written in since they came here. */
  chosen: Box | null;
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
  if (chosen && boxes.includes(chosen)) return chosen;
  // Never the channel's in place of its thread's: all would read it.
  const isMeant = (box: Box) =>
    box.conversationId === place.conversationId && box.threadRoot === place.threadRoot;
  const meant = boxes.find(isMeant);
  if (meant) return meant;
  return isNew && place.conversationId !== null ? "coming" : "focused";
}
