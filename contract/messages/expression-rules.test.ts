/*
 * Checks which references, shortcodes and reactions the rules accept, on references that a small
 * helper makes valid by default. Two references that share a name show that collecting emoji for a
 * message takes the first, while finding spans takes the last.
 */
import { expect, test } from "vitest";
import {
  extractCustomEmoji,
  findShortcodeSpans,
  isEmojiOnlyText,
  isValidReactionEmoji,
  toExpressionRef,
  validExpressionRef,
} from "./expression-rules";

function ref(name: string, id = `emj_${name}`) {
  return { id, orgId: "o1", name, sha256: "0f".repeat(32), animated: false };
}

test.each([
  [{}, true],
  [{ id: "stk_a-1" }, true],
  [{ id: "img_a" }, false],
  [{ orgId: "../o1" }, false],
  [{ name: "W" }, false],
  [{ sha256: "0F".repeat(32) }, false],
])("a reference with %j is valid: %s", (given, isValid) => {
  const reference = { ...ref("wave"), ...given };
  // `toBe` compares identity: a valid reference comes back as the same object, not as a copy.
  expect(validExpressionRef(reference)).toBe(isValid ? reference : null);
});

test("a message says no more of an emoji than it takes to show it", () => {
  const expression = { ...ref("wave"), createdBy: "anna" };
  expect(toExpressionRef(expression)).toEqual(ref("wave"));
});

test("a text takes along the emoji that it names", () => {
  // "bye" isn't in the text, and ":no hash:" has a space, so it is no shortcode for "no_hash".
  const refs = [ref("bye"), ref("wave", "emj_1"), ref("wave", "emj_2"), ref("party"), ref("no_hash")];
  const used = extractCustomEmoji(refs, ":wave: and :wave: to the :party: :no hash:");
  expect(used.map(({ id }) => id)).toEqual(["emj_1", "emj_party"]);

  const many = Array.from({ length: 25 }, (_, index) => ref(`e_${index}`));
  expect(extractCustomEmoji(new Set(many), many.map(({ name }) => `:${name}:`).join(""))).toHaveLength(20);
});

test("known short names are found where they stand", () => {
  const [first, last] = [ref("wave", "emj_1"), ref("wave", "emj_2")];
  // The waving hand takes two UTF-16 units and the space one, so the first span starts at 3.
  // ":constructor:" matches the pattern but names no reference, so it yields no span.
  expect(findShortcodeSpans("👋 :wave: :constructor: :wave:", [first, last])).toEqual([
    { start: 3, end: 9, ref: last },
    { start: 24, end: 30, ref: last },
  ]);
});

test.each([
  ["👍", true],
  ["❤️", true],
  ["ℹ️", true],
  ["👨‍👩‍👧", true],
  ["123", true],
  ["a", false],
  ["👍 👍", false],
  ["👍\n", false],
  ["", false],
  ["1".repeat(65), false],
])("%j is nothing but emoji: %s", (text, isEmoji) => {
  // The row of 65 digits fails by its length alone, one above the limit of 64.
  expect(isEmojiOnlyText(text)).toBe(isEmoji);
});

test("short names are reactions only where they are allowed", () => {
  expect(isValidReactionEmoji(":wave:", true)).toBe(true);
  expect(isValidReactionEmoji(":wave:", false)).toBe(false);
  expect(isValidReactionEmoji(":wave::bye:", true)).toBe(false);
  expect(isValidReactionEmoji("👍", false)).toBe(true);
});
