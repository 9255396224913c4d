/*
 * Checks that moving a channel out of its category opens it to nobody new. Rules from before and
 * after the move are turned into the rights of a made-up member, and the two answers are compared;
 * other tests look at the resulting rules themselves.
 */
import { expect, test } from "vitest";
import type { Capability } from "./capabilities";
import { rulesAfterMove } from "./moved-rules";
import type { Overwrite } from "./records";
import { communityRights, type Holder, rightsWithin, STANDARD_PERMISSIONS } from "./rights";

const VIEW: Capability = "channels.view";
const rule = (subject: string, isAllowed: boolean, key: Capability = VIEW): Overwrite =>
  isAllowed ? { subject, allow: [key], deny: [] } : { subject, allow: [], deny: [key] };
const STAFF = [rule("everyone", false), rule("staff", true)];

function mayView(levels: readonly Overwrite[][], userId: string, ...roleIds: string[]): boolean {
  const roles = roleIds.map((id) => ({ id, permissions: [], denies: [] }));
  const holder: Holder = { userId, role: "MEMBER", roles };
  const rights = communityRights(holder, STANDARD_PERMISSIONS);
  // Each level narrows or widens what the one before left, so the category has to come before the
  // channel, whose rules have the last word.
  return levels.reduce((held, overwrites) => rightsWithin(held, holder, overwrites), rights).has(VIEW);
}

test.each<[string, own: Overwrite[], category: Overwrite[]]>([
  ["is for the staff", [], STAFF],
  ["has one member more", [rule("user:ann", true)], STAFF],
  ["is open in a closed category", [rule("everyone", true)], STAFF],
  ["keeps out one member", [], [rule("user:ann", false)]],
  ["lets in whom its category keeps out", [rule("user:ann", true)], [rule("muted", false)]],
  ["says something about posting alone", [rule("everyone", false, "messages.post")], STAFF],
])("a channel that %s is for the same people when it leaves its category", (_, own, category) => {
  const left = rulesAfterMove(own, category, []);
  for (const userId of ["ann", "bob"]) {
    for (const roles of [[], ["staff"], ["muted"], ["staff", "muted"]]) {
      // The answer before the move is worked out, not written down, so each row covers eight
      // cases: two people with four sets of roles.
      const before = mayView([category, own], userId, ...roles);
      expect(mayView([[], left], userId, ...roles), `${userId} ${roles}`).toBe(before);
    }
  }
});

test("where one rule can't say what two had said, a channel rather closes", () => {
  const category = [...STAFF, rule("user:ann", true)];
  const left = rulesAfterMove([rule("muted", false)], category, []);
  // The channel's rule against "muted" is less exact than the category's for ann by name, so the
  // merge drops hers.
  expect(mayView([left], "ann", "muted")).toBe(false);
  expect(mayView([left], "bob", "staff")).toBe(true);
});

test("a closed category decides for itself, and one that gets its channel back decides again", () => {
  const admins = [rule("everyone", false), rule("admins", true)];
  // The new category denies everyone itself, so nothing of the old one is copied.
  expect(rulesAfterMove([], STAFF, admins)).toEqual([]);
  const left = rulesAfterMove([], STAFF, []);
  expect(left).toEqual(STAFF);
  expect(rulesAfterMove(left, [], STAFF)).toEqual([]);
});
