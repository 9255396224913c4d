import { expect, test } from "vitest";
import { rowAfterKey, rowSpelled } from "./row-steps";

test.each([
  ["ArrowDown", 1, 2],
  ["ArrowDown", 4, 4],
  ["ArrowUp", 0, 0],
  ["End", 0, 4],
  ["constructor", 0, null],
])("%s from row %i of five leads to %s", (key, at, next) => expect(rowAfterKey(key, at, 5)).toBe(next));

test.each([
  ["a", 0, 3],
  ["a", 3, 0],
  ["aa", 0, 3],
  ["ade", 0, 3],
  ["be", 1, 1],
  ["x", 0, null],
])("the letters %s from row %i lead to %s", (letters, at, next) => {
  expect(rowSpelled(["Ada", "Ben", "Cleo", "adele", "Bea"], at, letters)).toBe(next);
});
