/*
 * Checks that choosing replaces, takes back or adds an answer, depending on the question.
 */
import { expect, it } from "vitest";
import { toggleOnboardingOption } from "./toggle-onboarding-option";

const options = (...ids: string[]) => ids.map((id) => ({ id }));
const one = { single: true, options: options("a", "b") };
const any = { single: false, options: options("c", "d") };

it.each([
  ["a second answer where one is asked for", one, "a c", "b", "b c"],
  ["the chosen one again", one, "a c", "a", "c"],
  ["a second answer where there can be many", any, "a c", "d", "a c d"],
])("chooses %s", (_, prompt, before, id, after) => {
  // Sets are written as words with spaces between and sorted before comparing, so order doesn't
  // matter. In the first two cases "c" belongs to another question and has to survive.
  const selected = toggleOnboardingOption(new Set(before.split(" ")), prompt, id);
  expect([...selected].sort().join(" ")).toBe(after);
});
