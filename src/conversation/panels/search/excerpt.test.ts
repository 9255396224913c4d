import { expect, test } from "vitest";
import { excerptAround } from "./excerpt";

const filler = "x".repeat(60);

test.each([
  [
    "near the beginning, all before it is shown",
    "The van is booked for nine",
    "BOOKED",
    "The van is |booked| for nine",
  ],
  [
    "further on, it begins with a word",
    `${filler} and the two lemons made it`,
    "lemons",
    "…and the two |lemons| made it",
  ],
  ["without a word to begin with, it begins itself", `${filler}lemons`, "lemons", "…|lemons|"],
  ["the end is cut", `lemon${"y".repeat(200)}`, "lemon", `|lemon|${"y".repeat(160)}`],
  ["what isn't in it marks nothing", "No fruit here", "lemon", "No fruit here||"],
])("%s", (_, text, words, shown) => {
  const { lead, match, rest } = excerptAround(text, words);
  expect(`${lead}|${match}|${rest}`).toBe(shown);
});
