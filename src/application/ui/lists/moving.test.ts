import { expect, it } from "vitest";
import { moveByOffset, moveListItem } from "./moving";

it.each([
  [0, 1, "bac"],
  [2, -1, "acb"],
  [0, -1, "abc"],
  [2, 1, "abc"],
])("moves the row at %i by %i, but not beyond the ends", (place, offset, expected) => {
  const rows = [..."abc"];
  expect(moveListItem(rows, place, place + offset).join("")).toBe(expected);
  expect(moveByOffset(rows, rows[place], offset).join("")).toBe(expected);
});
