import { expect, test } from "vitest";
import type { BaseRole, ChannelSettings, MemberRecord, Overwrite } from "./records";
import {
  communityRights,
  type Holder,
  inheritedOverwrites,
  mayView,
  rightsWithin,
  STANDARD_PERMISSIONS,
} from "./rights";

const moderator = { id: "mod", permissions: ["messages.manage"], denies: [] } as const;
const warden = { id: "warden", permissions: ["members.timeout"], denies: [] } as const;
const muted = { id: "muted", permissions: [], denies: ["messages.post", "messages.manage"] } as const;

function holder(role: BaseRole, ...roles: (typeof moderator | typeof warden | typeof muted)[]): Holder {
  const held = roles.map(({ id, permissions, denies }) => ({
    id,
    permissions: [...permissions],
    denies: [...denies],
  }));
  return { userId: "me", role, roles: held };
}

const rule = (subject: string, allow: Overwrite["allow"], deny: Overwrite["deny"] = []): Overwrite => {
  return { subject, allow, deny };
};

test.each<[string, Holder, string, boolean]>([
  ["a member", holder("MEMBER"), "messages.post", true],
  ["a member", holder("MEMBER"), "messages.manage", false],
  ["a moderator", holder("MEMBER", moderator), "messages.manage", true],
  ["a moderator who is muted", holder("MEMBER", moderator, muted), "messages.manage", false],
  ["a guest", holder("GUEST"), "messages.post", true],
  ["a guest", holder("GUEST"), "members.view", false],
  ["a guest who was a moderator", holder("GUEST", moderator), "messages.manage", false],
  ["an admin", holder("ADMIN"), "workspace.edit", true],
  ["an admin", holder("ADMIN"), "workspace.delete", false],
  ["an owner who is muted", holder("OWNER", muted), "messages.post", true],
])("%s (%#) with %o: %s is %s", (_, who, capability, expected) => {
  expect(([...communityRights(who, STANDARD_PERMISSIONS)] as string[]).includes(capability)).toBe(expected);
});

/** A category, then its channel. */
const CLOSED = [rule("everyone", [], ["channels.view"]), rule("mod", ["channels.view"])];

test.each<[string, Holder, Overwrite[][], boolean]>([
  ["nothing is said", holder("MEMBER"), [], true],
  ["only moderators see the category", holder("MEMBER"), [CLOSED], false],
  ["only moderators see the category", holder("MEMBER", moderator), [CLOSED], true],
  ["only moderators see the category", holder("ADMIN"), [CLOSED], true],
  ["one channel of it is open", holder("MEMBER"), [CLOSED, [rule("everyone", ["channels.view"])]], true],
  ["one member is let in", holder("MEMBER"), [[...CLOSED, rule("user:me", ["channels.view"])]], true],
  [
    "two roles disagree",
    holder("MEMBER", moderator, muted),
    [[rule("muted", [], ["channels.view"]), rule("mod", ["channels.view"])]],
    false,
  ],
])("when %s, %o sees it: %#", (_, who, levels, expected) => {
  const community = communityRights(who, STANDARD_PERMISSIONS);
  const rights = levels.reduce((held, overwrites) => rightsWithin(held, who, overwrites), community);
  expect(rights.has("channels.view")).toBe(expected);
});

type Inside = Pick<MemberRecord, "wayIn"> | undefined;

test.each<[string, ChannelSettings["kind"], Holder, Overwrite[], Inside, boolean]>([
  ["finds a public channel", "PUBLIC", holder("MEMBER"), [], undefined, true],
  ["doesn't find a private one", "PRIVATE", holder("MEMBER"), [], undefined, false],
  ["sees the private one they were added to", "PRIVATE", holder("MEMBER"), [], { wayIn: "added" }, true],
  ["doesn't stay in one for having been there", "PRIVATE", holder("MEMBER"), [], {}, false],
  ["helps while they keep order", "PRIVATE", holder("MEMBER", warden), [], { wayIn: "helping" }, true],
  ["doesn't help any more afterwards", "PRIVATE", holder("MEMBER"), [], { wayIn: "helping" }, false],
  [
    "finds one that is for their role",
    "PRIVATE",
    holder("MEMBER", moderator),
    [rule("mod", ["channels.view"])],
    undefined,
    true,
  ],
  [
    "can't be kept in by being there",
    "PRIVATE",
    holder("MEMBER"),
    [rule("everyone", [], ["channels.view"])],
    { wayIn: "added" },
    false,
  ],
  ["as a guest finds nothing", "PUBLIC", holder("GUEST"), [], undefined, false],
  ["as a guest sees what they were added to", "PUBLIC", holder("GUEST"), [], { wayIn: "added" }, true],
  ["as an admin finds everything", "PRIVATE", holder("ADMIN"), [], undefined, true],
])("somebody %s", (_, kind, who, overwrites, inside, expected) => {
  const rights = rightsWithin(communityRights(who, STANDARD_PERMISSIONS), who, overwrites);
  expect(mayView({ kind, overwrites }, who, rights, inside)).toBe(expected);
});

test("a private channel takes everything from its category but who sees it", () => {
  const category = [rule("everyone", ["channels.view", "messages.polls"], ["messages.embed"])];
  const own = [rule("everyone", ["messages.polls"], ["messages.embed"])];
  expect(inheritedOverwrites({ kind: "PRIVATE" }, category)).toEqual(own);
  expect(inheritedOverwrites({ kind: "PUBLIC" }, category)).toEqual(category);
});
