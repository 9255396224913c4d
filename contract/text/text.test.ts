/*
 * Tries the text helpers on many writings: finding words and their place, cutting, telling emoji,
 * and noticing texts that show nothing. Most cases stand in tables, and the searches run in both
 * directions where two spellings count as the same.
 */
import { expect, test } from "vitest";
import { cutText, shortened } from "./cutting";
import { bareEmoji, isEmoji } from "./emoji";
import { everyWordFinder, findWords, foldText, textFinder } from "./searching";
import { isVisibleText } from "./visible-text";

test.each([
  ["jose", "José"],
  ["JOSÉ", "jose"],
  ["übersicht", "U\u0308bersicht.pdf"],
  ["Übersicht", "uBERSICHT.PDF"],
  ["istanbul", "İstanbul"],
  ["한", "한국"],
  ["  ana ", "Ana"],
  ["ΚΟΣ", "κόσμος"],
  ["❤️", "I ❤ you"],
])("%j finds %j", (words, text) => {
  // The empty and the null text are skipped and don't keep the third from being found.
  expect(textFinder(words)("", null, text)).toBe(true);
  expect(textFinder(words)("other", undefined)).toBe(false);
});

test.each([
  ["strasse", "Straße"],
  ["STRASSE", "STRAẞE"],
  ["ışık", "IŞIK"],
  ["isik", "ışık"],
  ["كتاب", "كِتَابٌ"],
  ["محمد", "محـــمد"],
  ["احمد", "أحمد"],
  ["الى", "إلي"],
  ["القران", "ٱلْقُرْآن"],
  ["שלום", "שָׁלוֹם"],
  ["don't", "don’t"],
  ["geht's", "geht´s"],
  ["п'ять", "пʼять"],
  ["see you tomorrow", "see  you\n\ttomorrow"],
])("%j and %j find each other, and their place", (one, other) => {
  for (const [words, text] of [
    [one, `– ${other} –`],
    [other, `– ${one} –`],
  ] as const) {
    expect(textFinder(words)(text)).toBe(true);
    // The dash and blank take two places on either side. The end is counted in the text itself, so
    // "Straße" ends after six letters although "strasse", which is compared, has seven.
    expect(findWords(text, words)).toEqual({ start: 2, end: text.length - 2 });
  }
});

test.each([
  ["Bengali", "কলা", "কলি"],
  ["Hindi", "की", "का"],
  ["Thai", "ที่", "ทุ่"],
])("in %s, vowel signs make other words", (_, words, text) => {
  expect(textFinder(words)(text)).toBe(false);
  expect(textFinder(words)(words)).toBe(true);
});

test("each of the words is found, in any order and place", () => {
  const isFound = everyWordFinder(" garden  jose ");
  // "jose" comes from the first text and "garden" from "gardens" in the last. "Gärten" folds to
  // "garten" and wouldn't do.
  expect(isFound("José", null, "Gärten, gardens")).toBe(true);
  expect(isFound("José", "flowers")).toBe(false);
});

test.each([
  ["Ein Cafe\u0301 am Fluss", "cafe", "Cafe\u0301"],
  ["Ein Cafe\u0301 am Fluss", "am", "am"],
  ["👩‍🌾 José sät", "jose sat", "José sät"],
  ["ein ﬁnger", "f", "ﬁ"],
  ["plain", "AI", "ai"],
  ["am Ende Ü", "u", "Ü"],
])("in %j, %j is %j", (text, words, found) => {
  // The ligature "ﬁ" folds to two letters. "f" covers only the first of them, at 4, yet the whole
  // ligature is returned, from 4 to 5. The stand-by of 0 and 0 gives an empty slice, which no row
  // expects.
  const { start, end } = findWords(text, words) ?? { start: 0, end: 0 };
  expect(text.slice(start, end)).toBe(found);
});

test("what isn't there has no place", () => {
  expect(findWords("text", "other")).toBeNull();
  // A blank is trimmed to nothing, which has no place, though `textFinder` finds everything with
  // it.
  expect(findWords("text", " ")).toBeNull();
});

test.each([
  ["plain", 3, "pla"],
  ["ab😀", 3, "ab"],
  ["ab😀", 4, "ab😀"],
  ["👨‍👩‍👧‍👦 family", 5, ""],
  ["me\u0301e\u0301", 4, "me\u0301"],
  ["🇩🇪🇫🇷", 6, "🇩🇪"],
  [`a${"\u0301".repeat(200)}`, 100, `a${"\u0301".repeat(99)}`],
])("%j has room in %i as %j", (text, longest, cut) => {
  // A cut inside a letter goes back to its start, so the family leaves nothing. With 200 accents
  // that start lies 100 places back, more than 64, and the cut stays at 100.
  expect(cutText(text, longest)).toBe(cut);
});

test("what is shortened says so within its room", () => {
  // The sign takes one of the 8 places, and "one two" fills the other seven.
  expect(shortened("one two three", 8)).toBe("one two…");
  expect(shortened("one two", 7)).toBe("one two");
});

test("thousands of marks on a letter are passed over, which would take seconds to put in order", () => {
  // One letter, the 16 marks that are kept, a blank and a bare "e" make 19.
  expect(foldText(`\u0915${"\u094D\u093C".repeat(2000)} é`)).toHaveLength(19);
});

test("the mark for a picture makes no other emoji", () => {
  expect(bareEmoji("❤️")).toBe(bareEmoji("❤"));
  expect(foldText("❤️")).not.toBe("");
});

test.each([
  ["👍", true],
  ["❤", true],
  ["❤️", true],
  ["👩🏽‍🚀", true],
  ["1️⃣", true],
  ["🇩🇪", true],
  ["star", false],
  ["👍👍", false],
  ["👍\n", false],
  ["1", false],
  ["", false],
])("%j is an emoji: %s", (text, expected) => {
  // Without the `m` flag, `$` matches only at the very end, so a line break behind the emoji is
  // too much.
  expect(isEmoji(text)).toBe(expected);
});

test.each([
  ["a", true],
  ["🙂", true],
  ["?", true],
  [" \n", false],
  ["\u200B\u2060", false],
  ["\u2800\u3164", false],
  ["\u0301", false],
])("%j shows something: %s", (text, expected) => {
  expect(isVisibleText(text)).toBe(expected);
});
