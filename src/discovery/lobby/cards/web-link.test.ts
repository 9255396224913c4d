/*
 * Checks that a link's label counts as misleading only when the whole of it reads as an address on
 * another host than the link's own.
 */
import { expect, test } from "vitest";
import { misleads } from "./web-link";

const URL = "https://www.pots.example/start?from=lobby";

test.each([
  ["Our site", false],
  ["Start at pots.example today", false],
  ["pots.example", false],
  ["https://pots.example/", false],
  [URL, false],
  ["bank.example", true],
  ["https://bank.example/login", true],
  ["pots.example.evil.example/start", true],
])("whether %j misleads about where it goes: %j", (label, expected) => {
  expect(misleads(label, URL)).toBe(expected);
});
