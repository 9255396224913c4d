import { expect, test } from "vitest";
import { shapingRuns, textPortions } from "./text-portions";

const family = "👨‍👩‍👧‍👦";

test.each([
  ["an ordinary text stays whole", "Some words.\n".repeat(150), 1],
  ["a long one ends behind a line", `${"x".repeat(2999)}\n`.repeat(4), 4],
  ["or behind a word", "lemon ".repeat(1000), 2],
  ["or wherever it can", "ب".repeat(10_000), 2],
  ["an emoji isn't cut", family.repeat(1000), 3],
  ["sentences in one letter are long", "﷽ ".repeat(1000), 4],
  ["and so is what turns round at each word", "א a ".repeat(1000), 4],
  ["many lines are long as well", "\n".repeat(1000), 5],
])("%s", (_, text, count) => {
  const portions = textPortions(text);
  expect(portions).toHaveLength(count);
  expect(portions.join("")).toBe(text);
  for (const part of portions.flatMap(shapingRuns)) expect(part).not.toMatch(/^\u200d|\u200d$/);
});
