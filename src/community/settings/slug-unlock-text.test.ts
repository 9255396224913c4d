/*
 * Checks the singular and the plural wording of how many people are missing.
 */
import { expect, test } from "vitest";
import { slugUnlockText } from "./slug-unlock-text";

test("people are told how many are missing", () => {
  expect(slugUnlockText(4, 5)).toBe("Unlocks at 5 members. 1 more person to go.");
  expect(slugUnlockText(2, 5)).toBe("Unlocks at 5 members. 3 more people to go.");
});
