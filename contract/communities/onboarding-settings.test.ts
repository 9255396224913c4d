/*
 * Checks that optional and answered questions are passed over in the search for a missing answer.
 */
import { expect, it } from "vitest";
import { firstMissingRequiredPrompt } from "./onboarding-settings";

const options = (...ids: string[]) => ids.map((id) => ({ id }));
const one = { required: true, options: options("a", "b") };
const any = { required: true, options: options("c", "d") };

it("names the first question that is still to be answered", () => {
  const free = { ...one, required: false };
  // "a" answers one, and free needs no answer, which leaves any.
  expect(firstMissingRequiredPrompt([free, any, one], new Set(["a"]))).toBe(any);
  expect(firstMissingRequiredPrompt([free, any], new Set(["d"]))).toBeNull();
});
