import { expect, test } from "vitest";
import type { Capability } from "./capabilities";
import { mayChangeRole, mayEditNickname, mayRemove } from "./member-rules";
import type { BaseRole } from "./records";
import { basePermissions, STANDARD_PERMISSIONS } from "./rights";

function actor(role: BaseRole, ...more: Capability[]) {
  return { role, rights: new Set([...basePermissions(role, STANDARD_PERMISSIONS), ...more]) };
}
const subject = (role: BaseRole, { isSelf = false, owners = 2 } = {}) => ({ role, isSelf, owners });

test.each([
  [actor("OWNER"), subject("ADMIN"), "OWNER", true],
  [actor("OWNER"), subject("OWNER", { isSelf: true }), "MEMBER", true],
  [actor("OWNER"), subject("OWNER", { isSelf: true, owners: 1 }), "ADMIN", false],
  [actor("ADMIN"), subject("MEMBER"), "GUEST", true],
  [actor("ADMIN"), subject("MEMBER"), "ADMIN", false],
  [actor("ADMIN"), subject("ADMIN"), "MEMBER", false],
  [actor("ADMIN"), subject("ADMIN", { isSelf: true }), "MEMBER", true],
  [actor("ADMIN"), subject("OWNER"), "MEMBER", false],
  [actor("MEMBER", "members.roles"), subject("GUEST"), "MEMBER", true],
  [actor("MEMBER"), subject("MEMBER", { isSelf: true }), "ADMIN", false],
  [actor("GUEST"), subject("GUEST", { isSelf: true }), "MEMBER", false],
] as const)("%o makes %o a %s: %s", (who, whom, role, expected) => {
  expect(mayChangeRole(who, whom, role)).toBe(expected);
});

test.each([
  [actor("OWNER"), subject("OWNER", { owners: 1 }), false],
  [actor("OWNER"), subject("ADMIN"), true],
  [actor("ADMIN"), subject("ADMIN"), false],
  [actor("ADMIN"), subject("GUEST"), true],
  [actor("MEMBER"), subject("MEMBER"), false],
  [actor("MEMBER", "members.remove"), subject("MEMBER"), true],
  [actor("MEMBER", "members.remove"), subject("ADMIN"), false],
])("%o removes %o: %s", (who, whom, expected) => {
  expect(mayRemove(who, whom)).toBe(expected);
});

test("nobody renames those above them", () => {
  const moderator = actor("MEMBER", "members.nicknames");
  expect(mayEditNickname(moderator, subject("MEMBER"))).toBe(true);
  expect(mayEditNickname(moderator, subject("OWNER"))).toBe(false);
  expect(mayEditNickname(actor("MEMBER"), subject("MEMBER"))).toBe(false);
});
