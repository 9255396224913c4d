/** Finding what people look for, however they and the others write it: "jose" finds "José". */

/** With the mark that asks for the picture of a symbol. */
const ACCENTS = /[\u0300-\u036F\uFE0F]/g;
/** More marks than any letter has. To put them in order takes seconds where there are thousands. */
const PILE = /(\p{M}{16})\p{M}+/gu;
/** Most texts hold nothing that would have to be taken apart. */
const PLAIN = /^[\0-\x7F]*$/;

/** A text as it is compared, whatever its case and accents, and however a system composes its letters. */
export function foldText(text: string): string {
  if (PLAIN.test(text)) return text.toLowerCase();
  const bare = text.replace(PILE, "$1").normalize("NFKD").replace(ACCENTS, "");
  // Greek has a sigma of its own for the end of a word, and half a word ends too early.
  return bare.toLowerCase().replaceAll("ς", "σ");
}

type Find = (...texts: readonly (string | null | undefined)[]) => boolean;

/** Tells of each thing whether one of its texts has these words in it. Without words, everything is found. */
export function textFinder(words: string): Find {
  const sought = foldText(words.trim());
  return (...texts) => sought === "" || texts.some((text) => text && foldText(text).includes(sought));
}

/** The same for things that have each of the words, in any order and in any of their texts. */
export function everyWordFinder(words: string): Find {
  const sought = foldText(words).split(/\s+/).filter(Boolean);
  return (...texts) => {
    const folded = foldText(texts.join("\n"));
    return sought.every((word) => folded.includes(word));
  };
}

/** Where the words stand in the text itself, which may be longer or shorter than what is compared. */
export function findWords(text: string, words: string): { start: number; end: number } | null {
  const sought = foldText(words.trim());
  const from = sought === "" ? -1 : foldText(text).indexOf(sought);
  if (from < 0) return null;
  const to = from + sought.length;
  let start = text.length;
  let place = 0;
  let folded = 0;
  for (const letter of text) {
    const { length } = foldText(letter);
    // Accents count for nothing, and stay with the letter before them.
    if (folded >= to && length > 0) return { start, end: place };
    if (folded + length > from) start = Math.min(start, place);
    folded += length;
    place += letter.length;
  }
  return { start, end: text.length };
}
