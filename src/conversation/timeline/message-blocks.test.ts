import { expect, test } from "vitest";
import { createBlockPlan } from "./message-blocks";

const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);

test("rows stay in their blocks while others come and go around them", () => {
  const divide = createBlockPlan<number>(String);
  const shape = (rows: number[]) => divide(rows).map(({ name, rows: { length } }) => `${name}: ${length}`);
  expect(shape(numbers(0, 60))).toEqual(["0: 60"]);
  expect(shape(numbers(0, 61))).toEqual(["0: 60", "60: 1"]);
  expect(shape(numbers(-60, 62))).toEqual(["-60: 60", "0: 60", "60: 2"]);
  // One that comes late stands among its neighbours.
  expect(shape([...numbers(0, 30), 1000, ...numbers(30, 62)])).toEqual(["0: 61", "60: 2"]);
  expect(shape(numbers(5, 62))).toEqual(["0: 55", "60: 2"]);
  expect(shape(numbers(-55, 62))).toEqual(["-55: 60", "0: 55", "60: 2"]);
  expect(shape(numbers(5, 62))).toEqual(["0: 55", "60: 2"]);
  expect(shape([...numbers(5, 62), 5.5, 0])).toEqual(["0: 55", "60: 4"]);
  expect(shape(numbers(500, 620))).toEqual(["500: 60", "560: 60"]);
});
