import { expect, it } from "vitest";
import { checkInviteCode } from "./invite-code";

const WHOLE = "That doesn't look like a whole invite code (XXXX-XXXX-XXXX).";
const never = (list: string) => `Invite codes never contain ${list}. Check the code with whoever sent it.`;

it.each([
  ["abcd efgh jkmn", { kind: "ok", code: "ABCD-EFGH-JKMN" }],
  ["ABCD-EFGH-JKMN-PQRS", { kind: "ok", code: "ABCD-EFGH-JKMN-PQRS" }],
  ["", { kind: "incomplete" }],
  ["–!?", { kind: "incomplete" }],
  ["ABCD-EFGH", { kind: "incomplete" }],
  ["ABCDEFGHJKMNP", { kind: "invalid", reason: WHOLE }],
  ["ABCDEFGHJKMNPQRSTUVWXYZ2", { kind: "invalid", reason: WHOLE }],
  ["ABOL-EFIH-JKMN", { kind: "invalid", reason: never("I, L, O") }],
  ["0oo", { kind: "invalid", reason: never("0, O") }],
])("%s is %o", (typed, expected) => {
  expect(checkInviteCode(typed)).toEqual(expected);
});
