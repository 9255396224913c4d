import { expect, test } from "vitest";
import { makeUser } from "../../testing/records";
import { newIncomingRequests } from "./known-connections";

const ask = (id: string, at: number) => ({ user: makeUser(id), at });
const idsOf = (requests: readonly { user: { id: string } }[]) => requests.map(({ user }) => user.id);

test("a request is told of once, also over restarts, and again when it comes again", () => {
  const [ada, ben] = [ask("ada", 10), ask("ben", 20)];
  expect(idsOf(newIncomingRequests(null, [ada, ben], 10))).toEqual(["ben"]);
  expect(idsOf(newIncomingRequests([ada], [ada, ben], 20))).toEqual(["ben"]);
  expect(idsOf(newIncomingRequests([], [ada], 20))).toEqual(["ada"]);
});
