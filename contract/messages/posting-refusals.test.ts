/*
 * Checks that one to three # signs make a heading only before a space, at a line's start.
 */
import { expect, test } from "vitest";
import { hasHeadingLine } from "./posting-refusals";

test.each([
  ["# Title", true],
  ["Text\n### Title", true],
  ["#channel", false],
  ["#### Text", false],
  ["Text # more", false],
])("%j has a heading: %s", (text, has) => {
  expect(hasHeadingLine(text)).toBe(has);
});
