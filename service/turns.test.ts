import { expect, test } from "vitest";
import { nextTurn } from "./turns";

test("however much long work is under way, others are served after each piece", async () => {
  let round = 0;
  const next = () => {
    round += 1;
    timer = setImmediate(next);
  };
  let timer = setImmediate(next);
  const rounds: number[] = [];
  const work = async () => {
    for (let piece = 0; piece < 3; piece++) {
      await nextTurn();
      rounds.push(round);
    }
  };
  await Promise.all([work(), work(), work()]);
  clearImmediate(timer);
  expect(new Set(rounds).size).toBe(9);
});
