import { expect, test, vi } from "vitest";
import { answerList } from "./long-answer";

test.each([
  ["nothing", []],
  ["nothing that is left", ["gone", "gone", "gone"]],
  ["some that are gone", ["gone", "a", "gone", "gone", "b", "c", "gone"]],
])("a long list with %s is written piece by piece, and others are served in between", async (_, items) => {
  let time = 0;
  vi.spyOn(performance, "now").mockImplementation(() => {
    time += 10;
    return time;
  });
  const done: string[] = [];
  setImmediate(() => done.push("others"));
  const answer = await answerList("letters", items, (id) => {
    done.push(id);
    return id === "gone" ? null : { id };
  });
  vi.restoreAllMocks();
  const left = items.filter((id) => id !== "gone").map((id) => ({ id }));
  expect(JSON.parse(answer.body.toString())).toEqual({ letters: left });
  if (items.length > 0) expect(done.indexOf("others")).toBe(1);
});
