/** Divides long texts into parts that a browser lays out without a pause, whatever they are written in. */
import { letterStart } from "../../../contract/text/cutting";
import { lengthBeforeCostly, SHAPING } from "../../application/messages/costly-letters";

/** What is no longer than this is drawn whole. */
const LONGEST_PORTION = 5000;
const MOST_LINES = 200;
const MOST_COSTLY = 300;
const MOST_ELEMENTS = 100;
/** Where letters shape each other, every new line costs as much as all that follows it in its run. */
const LONGEST_RUN = 128;

/** Where a text has links, mentions, marks and whatever else is drawn by an element of its own. */
export type ElementFinder = (text: string) => readonly number[];

const nothing: ElementFinder = () => [];

/** Where the portion ends that begins at `start`. */
export function portionEnd(text: string, start = 0, elementsIn = nothing): number {
  const part = text.slice(start, start + LONGEST_PORTION);
  const beforeMany = elementsIn(part)[MOST_ELEMENTS] || part.length;
  const longest = Math.min(lengthBeforeCostly(part, MOST_COSTLY), beforeMany);
  const end = cutBefore(text, start, longest);
  let line = start;
  for (let count = 0; count < MOST_LINES; count += 1) {
    line = text.indexOf("\n", line) + 1;
    if (line === 0 || line >= end) return end;
  }
  return line;
}

export function textPortions(text: string, elementsIn?: ElementFinder): string[] {
  return divide(text, (whole, start) => portionEnd(whole, start, elementsIn));
}

export function shapingRuns(text: string): string[] {
  return SHAPING.test(text) ? divide(text, (whole, start) => cutBefore(whole, start, LONGEST_RUN)) : [text];
}

function divide(text: string, endOf: (text: string, start: number) => number): string[] {
  const parts: string[] = [];
  for (let start = 0; start < text.length; ) {
    const end = endOf(text, start);
    parts.push(text.slice(start, end));
    start = end;
  }
  return parts;
}

/** Behind a line or a word of the second half, if one ends there; never within a letter or an emoji. */
function cutBefore(text: string, start: number, longest: number): number {
  if (text.length - start <= longest) return text.length;
  const part = text.slice(start, start + longest);
  for (const blank of ["\n", " "]) {
    const end = part.lastIndexOf(blank, longest - 1) + 1;
    if (end > longest / 2) return start + end;
  }
  return letterStart(text, start + longest, start);
}
