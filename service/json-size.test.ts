/*
 * Feeds JSON texts to the counter in small pieces and compares its last verdict, which is final
 * because the count never falls.
 */
import { expect, test } from "vitest";
import { JsonSize } from "./json-size";

// Signs inside a text don't count: 50,000 times "a, b" makes 49,999 commas and one list, 50,000 in
// all.
test.each([
  ["a long text full of signs", JSON.stringify(['\\",[{'.repeat(200_000)]), false],
  ["thousands of values", JSON.stringify(Array(50_000).fill("a, b")), false],
  ["a million of the shortest", JSON.stringify(Array(1_000_000).fill(0)), true],
  ["a million empty records", JSON.stringify({ items: [Array(1_000_000).fill({})] }), true],
  ["a million levels", "[".repeat(1_000_000), true],
])("%s: too much is %s", (_, json, isTooMuch) => {
  const size = new JsonSize();
  const bytes = Buffer.from(json);
  let isOver = false;
  // An odd length, so that a sign and what escapes it come apart.
  for (let from = 0; from < bytes.length; from += 1001) isOver = size.add(bytes.subarray(from, from + 1001));
  expect(isOver).toBe(isTooMuch);
});
