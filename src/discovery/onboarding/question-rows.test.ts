import { expect, it } from "vitest";
import { newAnswer, writtenPrompts } from "./question-rows";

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
