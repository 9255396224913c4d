/** Letters that take a browser long to lay out. Nobody writes many of them, unless to freeze the windows of others. */

/** From Hebrew to Mongolian they shape each other. */
export const SHAPING = /[\u0590-\u18AF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
const ALL_SHAPING = new RegExp(SHAPING, "g");
/** A whole sentence in one letter, or a place where the direction of the words turns round. */
const COSTLY = /[\uFDF0-\uFDFF]|[\u0590-\u08FF\uFB1D-\uFDEF\uFE70-\uFEFC][^\p{L}\p{N}]*[A-Za-z0-9]/gu;

/** How much of the text holds at most so many of them. */
export function lengthBeforeCostly(text: string, most: number): number {
  return (SHAPING.test(text) && [...text.matchAll(COSTLY)][most]?.index) || text.length;
}

const LONGEST_CHANGED = 10_000;
/** They shape each other over the whole paragraph. */
const MOST_SHAPING = 10_000;
const COSTS = 2;
const MANY_BLANK_LINES = /\n{1000}/;
const MOST_LINES = 4000;

/** Whether a field would lay it out for seconds at each key. */
export function isSlowText(text: string): boolean {
  if (text.length <= LONGEST_CHANGED) return false;
  return (
    isSlowlyShaped(text) ||
    MANY_BLANK_LINES.test(text) ||
    text.split("\n", MOST_LINES + 1).length > MOST_LINES
  );
}

/** A few such letters in a long text cost nothing. */
function isSlowlyShaped(text: string): boolean {
  if (!SHAPING.test(text)) return false;
  const others = text.replace(ALL_SHAPING, "").length;
  const costly = text.match(COSTLY)?.length ?? 0;
  return text.length - others + COSTS * costly > MOST_SHAPING;
}
