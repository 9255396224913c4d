/*
 * Passes texts through `parseOutsideJson` and compares what comes out: piles of marks are cut,
 * while real writings and emoji come back unchanged.
 */
import { expect, test } from "vitest";
import { parseOutsideJson } from "./outside-json";

const ACCENT = "\u0301";

test.each([
  ["accents", `a${ACCENT.repeat(99_000)}b`, `a${ACCENT.repeat(4)}b`],
  ["a few more accents than any letter has", `a${ACCENT.repeat(7)}`, `a${ACCENT.repeat(4)}`],
  ["marks of one writing on letters of another", `a${"\u0E49".repeat(50)}`, `a${"\u0E49".repeat(8)}`],
  ["skin colours", `👍${"\u{1F3FB}".repeat(5000)}`, `👍${"\u{1F3FB}".repeat(8)}`],
  [
    "accents with something invisible between them",
    `a${`${ACCENT}\u2060`.repeat(5000)}`,
    `a${`${ACCENT}\u2060`.repeat(4)}`,
  ],
])("%s are cut where they pile up", (_, text, shown) => {
  // `JSON.stringify` leaves these marks as they are, so the look at every fifth place has to meet
  // the pile.
  expect(parseOutsideJson(JSON.stringify({ people: [{ name: text }] }))).toEqual({
    people: [{ name: shown }],
  });
  // Without the `u` flag the pattern takes single UTF-16 units, so a skin colour becomes two
  // escapes, as JSON wants it.
  const escaped = JSON.stringify(text).replace(/[^ -~]/g, (unit) => {
    return `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`;
  });
  // Now the text is all ASCII, and only the search for a written escape leads to the cutting.
  expect(parseOutsideJson(escaped)).toBe(shown);
});

test.each([
  ["Vietnamese", "Tie\u0302\u0301ng Vie\u0323\u0302t"],
  ["Hebrew with its accents", "בְּרֵאשִׁ֖ית בָּרָ֣א אֱלֹהִ֑ים"],
  ["Arabic with its vowels", "بِسْمِ ٱللَّٰهِ ٱلرَّحْمَٰنِ ٱلرَّحِيمِ"],
  ["Hindi", "क्षत्रिय राष्ट्रीय कर्तृत्व"],
  ["Thai", "ผู้ใหญ่ กตัญญู น้ำ"],
  ["the longest Tibetan letter", "ཧྐྵྨླྺྼྻྂ"],
  ["a family, a flag and a heart", "👩🏽‍❤️‍💋‍👨🏿 👨‍👩‍👧‍👦 🏴󠁧󠁢󠁥󠁮󠁧󠁿 ❤️‍🔥 1️⃣"],
])("%s stays as it was written", (_, text) => {
  expect(parseOutsideJson(JSON.stringify({ text }))).toEqual({ text });
});
