import { expect, test } from "vitest";
import { isOneToThreeEmoji } from "./emoji-text";

const customEmoji = [{ id: "emj_leaf", orgId: "o1", name: "leaf", sha256: "0".repeat(64), animated: false }];

test.each([
  ["🌱💡", true],
  ["🌱 :leaf:", true],
  [":leaf: :leaf: :leaf:", true],
  [":leaf::leaf::leaf::leaf:", false],
  ["🌱 :other:", false],
  [" 👍🏽 ❤️ 👨‍👩‍👧 ", true],
  ["👍👍👍👍", false],
  ["👨‍👩‍👧‍👦👨‍👩‍👧‍👦👨‍👩‍👧‍👦", false],
  ["🌱 ok", false],
  ["12", false],
  ["", false],
])("%j stands alone and large: %s", (text, isLarge) => {
  expect(isOneToThreeEmoji(text, customEmoji)).toBe(isLarge);
});
