/** The words of a text, as searches compare them. */
import { foldText } from "../../../contract/text/searching";

/** What a message can be found by: nobody searches for the end of a book. */
const MOST_WORDS = 500;
const LONGEST_WORD = 32;
const WORDS = /[\p{L}\p{M}\p{N}]+/gu;

/** Languages that put no blanks between their words. */
const UNSPACED = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u;
const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

/** Folded, it may be more than one: the apostrophe of "пʼять" is a letter to some keyboards, and none to others. */
function foldWord(word: string): string[] {
  return foldText(word).match(WORDS) ?? [];
}

export function wordsOf(text: string, fold = foldWord): string[] {
  const start = text.slice(0, MOST_WORDS * LONGEST_WORD);
  const words = new Set<string>();
  for (const word of UNSPACED.test(start) ? segmentsOf(start) : (start.match(WORDS) ?? [])) {
    for (const folded of fold(word)) words.add(folded.slice(0, LONGEST_WORD));
    if (words.size >= MOST_WORDS) break;
  }
  return [...words];
}

/** For each word the segmenter goes through all of its text, so it gets no more than this at once. */
const PORTION = 1000;
/** Where a portion ends, its last words may be cut. They come again with the next one. */
const UNSURE = 100;

function* segmentsOf(text: string): Generator<string> {
  let length = PORTION;
  for (let from = 0; from < text.length; ) {
    const isLast = from + length >= text.length;
    const sureUpTo = isLast ? length : length - UNSURE;
    let end = 0;
    for (const { segment, index, isWordLike } of segmenter.segment(text.slice(from, from + length))) {
      if (index + segment.length > sureUpTo) break;
      end = index + segment.length;
      if (isWordLike) yield segment;
    }
    from += end;
    // A single word may be longer than that.
    length = end === 0 ? 2 * length : PORTION;
  }
}
