/**
 * Reads JSON from outside, with its texts as a screen can bear them. A letter may carry any number of marks: dozens stand
 * over the lines above and below, and thousands keep the browser busy for minutes.
 */

/** No writing puts more than eight marks onto a letter. Those that go with any letter, such as accents, come by fours. */
const PILE =
  /(\p{Script=Inherited}{4})\p{Script=Inherited}+|([\p{M}\p{Cf}\p{EMod}]{8})[\p{M}\p{Cf}\p{EMod}]+/gu;

export function withoutPiles(text: string): string {
  return text.replace(PILE, "$1$2");
}

/** Fails as `JSON.parse` does. */
export function parseOutsideJson(text: string): unknown {
  if (!mayHavePile(text)) return JSON.parse(text);
  return JSON.parse(text, (_, value: unknown) => (typeof value === "string" ? withoutPiles(value) : value));
}

/** Lower ones belong to the letters that most texts are written with. */
const FIRST_MARK = 0x300;
const STARTS_WITH_MARK = /^[\p{M}\p{Cf}\p{EMod}]/u;
const SHORTEST = 5;

/**
 * Looks at every fifth place only, since looking at all of them takes longer than the parsing. Of a pile whose marks take
 * two places each, every other look meets the beginning of one.
 */
function mayHavePile(text: string): boolean {
  for (let at = 0; at < text.length; at += SHORTEST) {
    const isMark = text.charCodeAt(at) >= FIRST_MARK && STARTS_WITH_MARK.test(text.slice(at, at + 2));
    if (isMark && text.slice(Math.max(0, at - 2 * SHORTEST), at + 2 * SHORTEST).search(PILE) >= 0)
      return true;
  }
  // What is written as "\u0301" shows only once it is read.
  return text.includes("\\u");
}
