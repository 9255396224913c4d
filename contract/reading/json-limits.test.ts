/*
 * Runs the size check on values just inside and just outside its limits, and on objects met twice,
 * with `isFresh` left out so that repeats are looked for.
 */
import { describe, expect, it } from "vitest";
import { isJsonWithinLimits } from "./json-limits";

describe("the size limits", () => {
  const nested = (levels: number): unknown => (levels === 0 ? "core" : [nested(levels - 1)]);
  const shared = { a: 1 };
  const cycle: unknown[] = [];
  cycle.push(cycle);
  // The root counts too: 1 + 10 + 9 × 9,999 + 9,998 makes 100,000, and ten full lists make
  // 100,001.
  const lists = (count: number) => Array.from({ length: count }, () => Array(9_999).fill(0));

  it.each([
    ["a scalar", null, true],
    ["64 levels", nested(64), true],
    ["65 levels", nested(65), false],
    ["10,000 items", Array(10_000).fill(0), true],
    ["10,001 members", Object.fromEntries(Array.from({ length: 10_001 }, (_, index) => [index, 0])), false],
    ["100,000 values", [...lists(9), Array(9_998).fill(0)], true],
    ["100,001 values", lists(10), false],
    ["a cycle", cycle, false],
    ["a shared object", [shared, shared], false],
  ])("judge %s", (_name, value, fits) => {
    expect(isJsonWithinLimits(value)).toBe(fits);
  });
});
