/** Cutting what people wrote down to the size that has room for it. */
import { isVisibleText } from "./visible-text";

/** Marks can be piled up without end on one letter, and then it may end anywhere. */
const LONGEST_LETTER = 64;

/** An emoji of several characters is one of them. */
export const letters = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** At most this many UTF-16 units, as the service counts, and never a part of a letter or an emoji. */
export function cutText(text: string, longest: number): string {
  return text.length <= longest ? text : text.slice(0, letterStart(text, longest));
}

/** Where the letter or emoji begins that holds this place. */
export function letterStart(text: string, place: number, from = 0): number {
  // What follows decides whether a letter ends here; a character takes up to two places.
  const part = text.slice(from, place + 2);
  const start = from + (letters.segment(part).containing(place - from)?.index ?? part.length);
  if (place - start <= LONGEST_LETTER) return start;
  return (text.codePointAt(place - 1) ?? 0) > 0xffff ? place - 1 : place;
}

/** On one line. Empty when nobody would see anything on it. */
export function cleanLine(text: string, longest: number): string {
  const line = cutText(text.replace(/\s+/g, " ").trim(), longest);
  return isVisibleText(line) ? line : "";
}

/** Cut to the size with a sign that there was more. */
export function shortened(text: string, longest: number): string {
  return text.length <= longest ? text : `${cutText(text, longest - 1).trimEnd()}…`;
}
