/*
 * Checks how half-written questions are sifted: what gets sent on saving, and what stays in the
 * form afterwards.
 */
import { expect, it } from "vitest";
import { newAnswer, unfinishedQuestions, writtenPrompts } from "./question-rows";

it("saves only questions with a title and an answer", () => {
  const question = { title: " Why? ", single: true, required: false };
  const answer = { ...newAnswer(), id: "o1", title: " Fun ", emoji: " " };
  // The second question has a blank title and the third no titled answer, so only the first is
  // left. It loses its untitled answer too, and the emoji of one space becomes null.
  expect(
    writtenPrompts([
      { ...question, id: "q1", options: [newAnswer(), answer] },
      { ...question, title: " ", options: [answer] },
      { ...question, options: [newAnswer()] },
    ]),
  ).toEqual([{ ...question, id: "q1", title: "Why?", options: [{ ...answer, title: "Fun", emoji: null }] }]);
});

it("keeps what isn't finished in its place, also the answers of a question that was saved", () => {
  const question = { title: "Why?", single: true, required: false };
  const fun = { ...newAnswer(), title: "Fun" };
  const unnamed = { ...newAnswer(), roleIds: ["r1"] };
  // Plays the server's reply, which knows only the titled answer.
  const saved = { ...question, id: "q1", options: [{ ...fun, id: "o1" }] };
  const typed = [
    { ...question, title: "", options: [fun] },
    { ...question, options: [unnamed, fun, newAnswer()] },
  ];
  // The untitled question was never sent, so the saved one belongs to the second typed. Its
  // unnamed answer stays because it gives a role, while the blank one goes.
  expect(
    unfinishedQuestions({ enabled: true, questions: typed }, { enabled: true, questions: [saved] }),
  ).toEqual({
    questions: [typed[0], { ...saved, options: [unnamed, ...saved.options] }],
  });
});
