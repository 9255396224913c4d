/** Texts that a field would lay out for seconds at each key. They can be sent, but not changed. */

const LONGEST_CHANGED = 10_000;
/** Letters that shape each other, from Hebrew to Mongolian, or very many blank lines. */
const SLOW = /[\u0590-\u18AF\uFB1D-\uFDFF\uFE70-\uFEFC]|\n{1000}/;

export function isSlowText(text: string): boolean {
  return text.length > LONGEST_CHANGED && SLOW.test(text);
}
