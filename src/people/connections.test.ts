import { expect, test } from "vitest";
import { makeUser } from "../testing/records";
import { connectionStateWith, normalizeUsernameInput } from "./connections";

test("a connection is what both sides made of it", () => {
  const request = (id: string) => ({ user: makeUser(id), at: 1 });
  const list = { connected: [makeUser("ada")], incoming: [request("ben")], outgoing: [request("cleo")] };
  const states = ["ada", "ben", "cleo", "dora"].map((id) => connectionStateWith(list, id));
  expect(states).toEqual(["connected", "received", "sent", "none"]);
});

test("a typed username loses one sign, and can't be too long", () => {
  expect([" @@ada ", "@", "a".repeat(65)].map(normalizeUsernameInput)).toEqual(["@ada", null, null]);
});
