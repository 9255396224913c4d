/*
 * Pins the edges of the colour steps: -3 counts as level 1, 10 still belongs to the first ten, and
 * 250 runs past the table.
 */
import { expect, test } from "vitest";
import { levelColor } from "./level-ring";

test("the colour of a level changes every ten", () => {
  expect([-3, 10, 11, 250].map(levelColor)).toEqual(["#94a3b8", "#94a3b8", "#22c55e", "#eab308"]);
});
