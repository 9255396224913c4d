import { expect, test } from "vitest";
import { movedStretch } from "./moved-stretch";
import { RowHeights } from "./row-heights";

const keys = Array.from({ length: 1000 }, (_, at) => `row ${at}`);

test("undrawn rows are taken to be like the first ones, and drawn ones keep their height", () => {
  const heights = new RowHeights();
  heights.guess(48);
  expect(heights.rowsWithin(keys, 480, 960)).toEqual({ start: 10, end: 21 });
  heights.learn(keys.slice(0, 20).map((key, at) => [key, at === 3 ? 200 : 50]));
  expect(heights.between(keys, 0, 1000)).toBe(999 * 50 + 200);
  expect(heights.rowsWithin(keys, 349, 350)).toEqual({ start: 3, end: 5 });
  // More rows may come: the end is told as if they were there.
  expect(heights.rowsWithin(keys.slice(0, 2), -10, 500)).toEqual({ start: 0, end: 11 });
  expect(heights.rowsWithin(keys, -500, -10)).toEqual({ start: 0, end: 0 });
  heights.forget();
  heights.learn([["row 3", 60]]);
  expect(heights.between(keys, 0, 1000)).toBe(60_000);
});

test.each([
  ["rows above", ["new", ...keys], { start: 101, end: 121 }],
  ["none of them any more", ["new"], { start: 100, end: 120 }],
  // Its first row has moved to the top, which is no reason to follow it.
  [
    "one of them elsewhere",
    ["row 100", ...keys.filter((key) => key !== "row 100")],
    { start: 100, end: 120 },
  ],
])("what is drawn stays with its rows: %s", (_, now, moved) => {
  expect(movedStretch({ start: 100, end: 120 }, keys, now)).toEqual(moved);
});
