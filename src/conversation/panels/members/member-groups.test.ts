import { expect, test } from "vitest";
import type { MemberRole } from "../../../community/org-records";
import { makeUser } from "../../../testing/records";
import { groupMembers, type Member, roleColors } from "./member-groups";

const role = (id: string, position: number, given: Partial<MemberRole> = {}): MemberRole => ({
  id,
  name: id,
  color: null,
  color2: null,
  hoist: true,
  position,
  ...given,
});
const member = (id: string, orgRole: string | null = "MEMBER", given: Partial<Member> = {}): Member => ({
  ...makeUser(id, { presence: "online" }),
  orgRole,
  ...given,
});
const away = { presence: "offline", online: true } as const;

const shown = (members: Member[], roles: Record<string, MemberRole[]> = {}) =>
  Object.fromEntries(
    groupMembers(members, (id) => roles[id] ?? []).map((group) => [
      group.key,
      group.members.map(({ id }) => id).join(" "),
    ]),
  );

test("who is there stands under their highest role, the others under what they are", () => {
  const members = [
    member("zoe"),
    member("Émile"),
    member("eva"),
    member("admin", "ADMIN"),
    member("gardener", "ADMIN"),
    member("cook"),
    member("asleep", "ADMIN", away),
    member("robot", null, { bot: true, ...away }),
    // Only the flag tells of them.
    member("old", "MEMBER", { presence: null, online: true }),
  ];
  const [cooks, gardeners] = [role("cooks", 2), role("gardeners", 1)];
  const roles = { gardener: [cooks, gardeners], cook: [cooks, role("quiet", 0, { hoist: false })] };
  expect(Object.entries(shown(members, { ...roles, asleep: [cooks] }))).toEqual([
    ["admin", "admin"],
    ["role:gardeners", "gardener"],
    ["role:cooks", "cook"],
    ["online", "Émile eva old zoe"],
    ["bots", "robot"],
    ["offline", "asleep"],
  ]);
});

test("the owner's group comes first, and the owner first in it", () => {
  const members = [member("admin", "ADMIN"), member("aki"), member("owner", "OWNER")];
  const keepers = [role("keepers", 5)];
  const groups = Object.entries(shown(members, { aki: keepers, owner: keepers }));
  expect(groups).toEqual([
    ["role:keepers", "owner aki"],
    ["admin", "admin"],
  ]);
});

test("a name takes the colours of the highest role that has any", () => {
  const roles = [
    role("third", 3, { color: "#333333" }),
    role("first", 1),
    role("second", 2, { color: "#222222", color2: "#aaaaaa" }),
  ];
  expect(roleColors(roles)).toEqual(["#222222", "#aaaaaa"]);
  expect(roleColors([role("plain", 1)])).toEqual([]);
});
