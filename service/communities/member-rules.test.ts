/*
 * Checks the rules for changing roles, removing people and editing titles and nicknames, without a
 * service or a store. Plain actors and subjects are built by two helpers and handed straight to
 * the rule functions. Two tables cover role changes and removals, and two further tests cover
 * given roles and nicknames.
 */
import { expect, test } from "vitest";
import type { Capability } from "../rights/capabilities";
import type { BaseRole } from "../rights/records";
import { basePermissions, STANDARD_PERMISSIONS } from "../rights/rights";
import { mayChangeRole, mayEditNickname, mayEditTitle, mayRemove } from "./member-rules";

/**
 * Starts from what the base role may do by standard and adds single capabilities, so a row can
 * show what one extra right changes.
 */
function actor(role: BaseRole, ...more: Capability[]) {
  return { role, rights: new Set([...basePermissions(role, STANDARD_PERMISSIONS), ...more]) };
}
/**
 * Two owners by default keep the last-owner rule out of the way; a row sets `owners: 1` to test
 * it.
 */
const subject = (role: BaseRole, { isSelf = false, owners = 2 } = {}) => ({
  role,
  roles: [],
  isSelf,
  owners,
});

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

// The first row shows that even an owner can't remove the last owner. The last one shows that
// holding `members.remove` isn't enough against an admin.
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

test("members answer to other members only who hold all that they were given", () => {
  // The role held by the subject carries `members.ban`, which the moderator's three capabilities
  // lack. That one difference turns three refusals into three permissions below.
  const roles = [{ id: "lead", permissions: ["members.ban" as const], denies: [] }];
  const lead = { ...subject("MEMBER"), roles };
  const moderator = ["members.remove", "members.roles", "members.titles"] as const;
  const asked = (who: ReturnType<typeof actor>) => [
    mayRemove(who, lead),
    mayChangeRole(who, lead, "GUEST"),
    mayEditTitle(who, lead),
  ];
  expect(asked(actor("MEMBER", ...moderator))).toEqual([false, false, false]);
  expect(asked(actor("MEMBER", ...moderator, "members.ban"))).toEqual([true, true, true]);
  expect(asked(actor("ADMIN"))).toEqual([true, true, true]);
});

test("nobody renames those above them", () => {
  const moderator = actor("MEMBER", "members.nicknames");
  expect(mayEditNickname(moderator, subject("MEMBER"))).toBe(true);
  expect(mayEditNickname(moderator, subject("OWNER"))).toBe(false);
  expect(mayEditNickname(actor("MEMBER"), subject("MEMBER"))).toBe(false);
});
