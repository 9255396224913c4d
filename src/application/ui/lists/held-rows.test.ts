/*
 * Runs lists of one-letter rows through one or more changes and compares the letters that are
 * shown at the end, in order.
 */
import { expect, test } from "vitest";
import { beginHolding, holdRows } from "./held-rows";

const rowsOf = (keys: string) => new Map([...keys].map((key) => [key, key]));

/** Each letter is a row. Own changes are those of the letters in `own`. */
test.each([
  ["another order", "abc", ["cab"], "", false, "abc"],
  ["what others have settled", "abc", ["ac"], "", false, "abc"],
  ["what the user has settled", "abc", ["ac"], "b", false, "ac"],
  ["what is new above, between and below", "ab", ["xaybz"], "", false, "ab"],
  ["a next page", "ab", ["xabcd"], "", true, "abcd"],
  ["what the user has brought", "abc", ["xabyc"], "y", false, "abyc"],
  ["what the user has settled and others bring again", "abc", ["ac", "bac"], "b", false, "ac"],
  ["everything settled by others", "abc", [""], "", false, "abc"],
])("a list that is pointed at meets %s", (_, before, changes, own, growsAtEnd, shown) => {
  let held = beginHolding("", rowsOf(before));
  for (const change of changes) {
    // Each change starts from the last result, so settled keys carry over: after "ac" removes b,
    // "bac" can't bring it back. In "xabyc", x is skipped, while the user's own y goes in behind
    // b.
    held = holdRows(held, rowsOf(change), { isOwnChange: (key) => own.includes(key), growsAtEnd });
  }
  expect(held.rows.map(([key]) => key).join("")).toBe(shown);
});
