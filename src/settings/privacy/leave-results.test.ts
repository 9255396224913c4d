/*
 * Pins the wording of the result lines: an id missing from `names`, like `x`, becomes "a
 * community", an empty group adds no line, and two owned communities turn "it stays" into "they
 * stay".
 */
import { expect, it } from "vitest";
import { leaveManyResultLines } from "./leave-results";

const names = new Map([
  ["a", "Pots"],
  ["b", "Bikes"],
  ["c", "Maps"],
]);

it("tells what was left, what stays and what was over already", () => {
  expect(leaveManyResultLines({ left: ["a", "x"], skippedOwned: ["b"], notMember: ["c"] }, names)).toEqual([
    "You left 2 communities: Pots, a community.",
    "You own Bikes, so it stays.",
    "You weren't in Maps any more.",
  ]);
  expect(leaveManyResultLines({ left: [], skippedOwned: ["b", "c"], notMember: [] }, names)).toEqual([
    "You didn't leave any community.",
    "You own Bikes, Maps, so they stay.",
  ]);
});
