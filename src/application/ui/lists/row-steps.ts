/** Which row of a long list, or entry of a menu, a key leads to. */
import { entryOf } from "../../../../contract/reading/entry-of";
import { foldText } from "../../../../contract/text/searching";

const STEPS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowDown: (at, last) => Math.min(at + 1, last),
  ArrowUp: (at) => Math.max(at - 1, 0),
  Home: () => 0,
  End: (_, last) => last,
};

/** Null for every other key, and in an empty list. */
export function rowAfterKey(key: string, at: number, count: number): number | null {
  const step = entryOf(STEPS, key);
  return step && count > 0 ? step(at, count - 1) : null;
}

/** Letters that follow each other sooner than this are of one name. */
const SPELLING = 1000;

/** Puts letters together as they are typed. */
export function createSpelling(): (letter: string) => string {
  let letters = "";
  let at = 0;
  return (letter) => {
    const now = performance.now();
    letters = now - at < SPELLING ? letters + letter : letter;
    at = now;
    return letters;
  };
}

/** The next row whose name begins so. A letter typed again leads on. */
export function rowSpelled(names: readonly string[], at: number, letters: string): number | null {
  const [first = ""] = letters;
  const isRepeated = [...letters].every((letter) => letter === first);
  const words = foldText(isRepeated ? first : letters);
  const from = isRepeated ? at + 1 : at;
  for (let step = 0; step < names.length; step++) {
    const place = (from + step) % names.length;
    if (foldText(names[place] ?? "").startsWith(words)) return place;
  }
  return null;
}
