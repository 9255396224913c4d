import { expect, it } from "vitest";
import { newAnswer, writtenPrompts } from "../../src/discovery/onboarding/question-rows";
import { firstMissingRequiredPrompt, toggleOnboardingOption } from "./onboarding-settings";

const options = (...ids: string[]) => ids.map((id) => ({ id }));
const one = { single: true, required: true, options: options("a", "b") };
const any = { single: false, required: true, options: options("c", "d") };

it.each([
  ["a second answer where one is asked for", one, "a c", "b", "b c"],
  ["the chosen one again", one, "a c", "a", "c"],
  ["a second answer where there can be many", any, "a c", "d", "a c d"],
])("chooses %s", (_, prompt, before, id, after) => {
  const selected = toggleOnboardingOption(new Set(before.split(" ")), prompt, id);
  expect([...selected].sort().join(" ")).toBe(after);
});

it("names the first question that is still to be answered", () => {
  const free = { ...one, required: false };
  expect(firstMissingRequiredPrompt([free, any, one], new Set(["a"]))).toBe(any);
  expect(firstMissingRequiredPrompt([free, any], new Set(["d"]))).toBeNull();
});

it("saves only questions with a title and an answer", () => {
  const question = { title: " Why? ", single: true, required: false };
  const answer = { ...newAnswer(), id: "o1", title: " Fun ", emoji: " " };
  expect(
    writtenPrompts([
      { ...question, id: "q1", options: [newAnswer(), answer] },
      { ...question, title: " ", options: [answer] },
      { ...question, options: [newAnswer()] },
    ]),
  ).toEqual([{ ...question, id: "q1", title: "Why?", options: [{ ...answer, title: "Fun", emoji: null }] }]);
});
