import { expect, test } from "vitest";
import { isOneToThreeEmoji } from "./emoji-text";

test.each([
  ["🌱💡", true],
  [" 👍🏽 ❤️ 👨‍👩‍👧 ", true],
  ["👍👍👍👍", false],
  ["👨‍👩‍👧‍👦👨‍👩‍👧‍👦👨‍👩‍👧‍👦", false],
  ["🌱 ok", false],
  ["12", false],
  ["", false],
])("%j stands alone and large: %s", (text, isLarge) => {
  expect(isOneToThreeEmoji(text)).toBe(isLarge);
});
