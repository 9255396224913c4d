/*
 * Checks the wording and the small sums behind the points pages, above all the fallbacks for
 * values that the client doesn't know.
 */
import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import {
  formatEmberAmount,
  historyEntryLabel,
  levelProgress,
  levelUpErrorText,
  questTaskText,
  streakDaysLit,
} from "./point-texts";

it("says quests and what came of them, also those that it doesn't know", () => {
  // An unknown quest id is made readable by turning its dashes and underscores into spaces and
  // starting with a capital. An unknown kind of entry becomes just "Embers" and its detail is
  // dropped.
  expect([
    questTaskText({ id: "daily-chats", goal: 3 }),
    questTaskText({ id: "weekly_streak-bonus", goal: 1 }),
    historyEntryLabel({ kind: "quest", detail: "bio" }),
    historyEntryLabel({ kind: "quest", detail: "weekly_streak-bonus" }),
    historyEntryLabel({ kind: "quest", detail: null }),
    historyEntryLabel({ kind: "level", detail: "5" }),
    historyEntryLabel({ kind: "unknown", detail: "x" }),
  ]).toEqual([
    "Talk in 3 different chats",
    "Weekly streak bonus",
    "Quest: Tell your story",
    "Quest: Weekly streak bonus",
    "Quest",
    "Reached level 5",
    "Embers",
  ]);
});

it("counts marks, shares and amounts", () => {
  // Seven marks make a full row: day 7 lights all of them, day 8 starts again with one, and day 14
  // is full and not empty.
  expect([0, 1, 7, 8, 14].map(streakDaysLit)).toEqual([0, 1, 7, 1, 7]);
  // 120 of 150 is 0.8, more than enough stops at 1, and a cost of 0 gives 0 where a division would
  // give infinity.
  expect([levelProgress(120, 150), levelProgress(200, 150), levelProgress(5, 0)]).toEqual([0.8, 1, 0]);
  // The minus is the typographic sign and not a hyphen.
  expect([0, 5, -40].map(formatEmberAmount)).toEqual(["+0", "+5", "−40"]);
});

it.each([
  ["what is missing", { cost: 150, balance: 120 }, "The next level costs 150 Embers and you have 120."],
  ["the service's words", { cost: "much" }, "Too few."],
])("tells of a refused level %s", (_what, details, text) => {
  // The sentence with the numbers needs a usable cost and balance; otherwise the message of the
  // service is shown as it is.
  expect(levelUpErrorText(new ApiError(409, "not_enough_points", "Too few.", { details }))).toBe(text);
  // An error that isn't from the service gets a general sentence, so its technical message never
  // reaches the user.
  expect(levelUpErrorText(new TypeError("x is not a function"))).toBe("Couldn't level up. Try again.");
});
