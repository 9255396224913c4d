/** Finding what people look for, however they and the others write it: "jose" finds "José". */

/**
 * What people leave out: accents, the vowel points of Hebrew and Arabic, the line that stretches Arabic words, and the
 * mark that asks for the picture of a symbol. In Bengali, Hindi or Thai such marks are letters of the word, and stay.
 */
const ACCENTS = /[\u0300-\u036F\uFE0F]|\u0640|(?=\p{M})[\p{scx=Hebrew}\p{scx=Arabic}]/gu;
/** More marks than any letter has. To put them in order takes seconds where there are thousands. */
const PILE = /(\p{M}{16})\p{M}+/gu;
/** Most texts hold nothing that would have to be taken apart. */
const PLAIN = /^[\0-\x7F]*$/;

/** Letters that others write for the same thing. */
const ALIKE = new Map([
  ["‘", "'"],
  ["’", "'"],
  ["ʼ", "'"],
  ["\u0671", "\u0627"],
  ["\u0649", "\u064A"],
  // Greek has a sigma of its own for the end of a word, and half a word ends too early.
  ["ς", "σ"],
]);
const ANY_ALIKE = new RegExp(`[${[...ALIKE.keys()].join("")}]`, "g");

/** A text as it is compared, whatever its case and accents, and however a system composes its letters. */
export function foldText(text: string): string {
  if (PLAIN.test(text)) return text.toLowerCase();
  // An accent that stands alone is typed for an apostrophe, and would come apart into a blank and a mark.
  const whole = text.replace(PILE, "$1").replaceAll("´", "'");
  const bare = whole.normalize("NFKD").replace(ACCENTS, "");
  // By way of the capitals, in which "ß" is "SS" and the "ı" without a dot is an "I".
  const small = bare.toLowerCase().toUpperCase().toLowerCase();
  return small.replace(ANY_ALIKE, (letter) => ALIKE.get(letter) ?? letter);
}

/** Words that belong together may stand on two lines. */
const foldPhrase = (text: string) => foldText(text).replace(/\s{2,}|[^\S ]/g, " ");

type Find = (...texts: readonly (string | null | undefined)[]) => boolean;

/** Tells of each thing whether one of its texts has these words in it. Without words, everything is found. */
export function textFinder(words: string): Find {
  const sought = foldPhrase(words.trim());
  return (...texts) => sought === "" || texts.some((text) => text && foldPhrase(text).includes(sought));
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
  const sought = foldPhrase(words.trim());
  const from = sought === "" ? -1 : foldPhrase(text).indexOf(sought);
  if (from < 0) return null;
  const to = from + sought.length;
  let start = text.length;
  let place = 0;
  let folded = 0;
  let isAfterBlank = false;
  for (const letter of text) {
    const alone = foldPhrase(letter);
    // Of several blanks, only the first one counts.
    const length = alone === " " && isAfterBlank ? 0 : alone.length;
    if (alone !== "") isAfterBlank = alone.endsWith(" ");
    // Accents count for nothing, and stay with the letter before them.
    if (folded >= to && length > 0) return { start, end: place };
    if (folded + length > from) start = Math.min(start, place);
    folded += length;
    place += letter.length;
  }
  return { start, end: text.length };
}
