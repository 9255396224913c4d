import { afterEach, expect, test, vi } from "vitest";
import type { Call } from "./http";
import { answerList } from "./long-answer";
import type { Service } from "./service";
import { nextTurn } from "./turns";

vi.mock("./accounts/sessions", () => ({
  signedInUser: (_: Service, { token }: Call) => ({ user: { id: token } }),
}));

const done: string[] = [];

afterEach(() => {
  vi.restoreAllMocks();
  done.length = 0;
});

/** Each thing takes as long as others may have to wait. */
function takeLong(): void {
  let time = 0;
  vi.spyOn(performance, "now").mockImplementation(() => {
    time += 10;
    return time;
  });
}

const from = (token: string) => ({ token, isAbandoned: false });

function answer(call: ReturnType<typeof from>, items: readonly string[]) {
  return answerList({} as Service, call as Call, "letters", function* () {
    for (const id of items) {
      done.push(id);
      yield id === "gone" ? null : { id };
    }
  });
}

test.each([
  ["nothing", []],
  ["nothing that is left", ["gone", "gone", "gone"]],
  ["some that are gone", ["gone", "a", "gone", "gone", "b", "c", "gone"]],
])("a long list with %s is written piece by piece, and others are served in between", async (_, items) => {
  takeLong();
  setImmediate(() => done.push("others"));
  const { body } = await answer(from("Ada"), items);
  const left = items.filter((id) => id !== "gone").map((id) => ({ id }));
  expect(JSON.parse(body.toString())).toEqual({ letters: left });
  if (items.length > 0) expect(done.indexOf("others")).toBe(1);
});

test("each person gets one list at a time, others aren't held up by it, and a refused one holds up nobody", async () => {
  takeLong();
  const refused = answerList({} as Service, from("Ada") as unknown as Call, "letters", () => {
    throw new Error("No right to it");
  });
  const lists = [answer(from("Ada"), ["a1", "a2"]), answer(from("Ada"), ["a3", "a4"])];
  lists.push(answer(from("Ben"), ["b1", "b2"]));
  await expect(refused).rejects.toThrow("No right to it");
  await Promise.all(lists);
  expect(done.filter((id) => id.startsWith("a"))).toEqual(["a1", "a2", "a3", "a4"]);
  expect(done.indexOf("b2")).toBeLessThan(done.indexOf("a3"));
});

test("short lists of one person leave others their turn as well", async () => {
  const lists = Array.from({ length: 5 }, (_, number) => answer(from("Ada"), [String(number)]));
  setImmediate(() => done.push("others"));
  await Promise.all(lists);
  expect(done.indexOf("others")).toBeLessThan(4);
});

test("nothing is done for who has hung up", async () => {
  takeLong();
  const calls = [from("Ada"), from("Ada"), from("Ada")] as const;
  const [first, second, third] = calls.map((call, number) =>
    answer(call, [`${number}a`, `${number}b`, `${number}c`]),
  );
  await nextTurn();
  calls[0].isAbandoned = true;
  calls[1].isAbandoned = true;
  await expect(first).rejects.toMatchObject({ code: "hung_up" });
  await expect(second).rejects.toMatchObject({ code: "hung_up" });
  await third;
  expect(done).toEqual(["0a", "0b", "2a", "2b", "2c"]);
});
