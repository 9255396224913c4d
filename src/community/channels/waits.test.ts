import { expect, it } from "vitest";
import { slowModeLabel, slowModeWaitText } from "./waits";

it.each([
  [-1000, "0 s"],
  [42_000, "42 s"],
  [59_200, "1 min"],
  [75_000, "1 min 15 s"],
  [3_600_000, "1 h"],
  [3_661_000, "1 h 1 min"],
])("%i ms ahead reads %s", (ahead, expected) => {
  expect(slowModeWaitText(1_000_000 + ahead, 1_000_000)).toBe(expected);
});

it("names also a wait that isn't offered", () => {
  expect([300, 45].map(slowModeLabel)).toEqual(["5 minutes", "45 seconds"]);
});
