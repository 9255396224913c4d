import { expect, test } from "vitest";
import { keysAfter } from "./row-keys";

const rowsOf = (text: string) => [...text].map((t) => ({ t }));
const before = { rows: rowsOf("abc"), keys: keysAfter({ rows: [], keys: [] }, rowsOf("abc")) };

test.each([
  ["loaded anew", "abc", [0, 1, 2]],
  ["typed in", "axc", [0, 1, 2]],
  ["removed", "bc", [1, 2]],
  ["moved", "bac", [1, 0, 2]],
  ["typed in to read like another", "bbc", [0, 1, 2]],
])("a row that was %s has the key that it had", (_, rows, places) => {
  expect(keysAfter(before, rowsOf(rows))).toEqual(places.map((place) => before.keys[place]));
});

test("a new row has a key of its own, also where one was removed", () => {
  const after = { rows: rowsOf("ab"), keys: keysAfter(before, rowsOf("ab")) };
  expect(before.keys).not.toContain(keysAfter(after, rowsOf("abc"))[2]);
});
