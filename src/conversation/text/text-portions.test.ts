import { expect, test } from "vitest";
import { marksIn } from "./markdown";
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

const places = (sign: string) => (text: string) =>
  Array.from(text.matchAll(new RegExp(sign, "g")), ({ index }) => index);

test.each([
  ["mentions", "@everyone ".repeat(1200), places("@"), 12],
  ["links without a blank", "http://a.b,".repeat(1200), places("http"), 12],
  ["marks", "*a* ".repeat(1200), marksIn, 12],
  ["a hundred", "*a* ".repeat(100), marksIn, 1],
])("no portion has more than a hundred elements to draw: %s", (_, text, elementsIn, least) => {
  const portions = textPortions(text, elementsIn);
  expect(portions.join("")).toBe(text);
  expect(portions.length).toBeGreaterThanOrEqual(least);
  for (const portion of portions) expect(elementsIn(portion).length).toBeLessThanOrEqual(100);
});
