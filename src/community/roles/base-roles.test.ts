import { expect, it } from "vitest";
import { canRemoveMember, roleChoicesFor } from "./base-roles";

it.each([
  // The user's role, the other's, whether it is the user, the owners, and what the other can become.
  ["OWNER", "OWNER", true, 1, []],
  ["OWNER", "OWNER", false, 2, ["ADMIN", "MEMBER", "GUEST"]],
  ["OWNER", "GUEST", false, 1, ["OWNER", "ADMIN", "MEMBER"]],
  ["ADMIN", "ADMIN", false, 1, []],
  ["ADMIN", "ADMIN", true, 1, ["MEMBER", "GUEST"]],
  ["ADMIN", "MEMBER", false, 1, ["GUEST"]],
  ["MEMBER", "MEMBER", true, 1, []],
])("%s can make %s (self: %s, %i owners) %o", (mine, role, isMe, owners, expected) => {
  expect(roleChoicesFor(mine, { role, isMe }, owners)).toEqual(expected);
});

it.each([
  ["OWNER", "OWNER", 1, false],
  ["OWNER", "OWNER", 2, true],
  ["ADMIN", "MEMBER", 1, true],
  ["ADMIN", "ADMIN", 1, false],
])("%s removing %s of %i owners: %s", (mine, role, owners, expected) => {
  expect(canRemoveMember(mine, role, owners)).toBe(expected);
});
