/** Letters that take a browser long to lay out. Nobody writes many of them, unless to freeze the windows of others. */

/** From Hebrew to Mongolian they shape each other. */
export const SHAPING = /[\u0590-\u18AF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
/** A whole sentence in one letter, or a place where the direction of the words turns round. */
const COSTLY = /[\uFDF0-\uFDFF]|[\u0590-\u08FF\uFB1D-\uFDEF\uFE70-\uFEFC][^\p{L}\p{N}]*[A-Za-z0-9]/gu;

/** How much of the text holds at most so many of them. */
export function lengthBeforeCostly(text: string, most: number): number {
  return (SHAPING.test(text) && [...text.matchAll(COSTLY)][most]?.index) || text.length;
}
