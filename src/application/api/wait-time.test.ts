/*
 * Tests the edges of rounding up: 59,001 ms already counts as 60 seconds and reads as a minute.
 */
import { expect, test } from "vitest";
import { formatWaitTime } from "./wait-time";

test.each([
  [undefined, "a moment"],
  [0, "a moment"],
  [1, "1 second"],
  [59_000, "59 seconds"],
  [59_001, "a minute"],
  [60_001, "2 minutes"],
  [90_000, "2 minutes"],
])("waiting %s ms reads as %s", (milliseconds, text) => {
  expect(formatWaitTime(milliseconds)).toBe(text);
});
