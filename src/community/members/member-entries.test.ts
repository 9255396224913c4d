/*
 * Checks which menu entries a user gets about a member, by comparing their labels in menu order.
 * Each row of the table names the user's base role, the member, the permissions and the labels
 * expected; a helper builds the powers from them and joins the labels into one string. The last
 * test varies the service's features and the times on the member instead.
 */
import { expect, test } from "vitest";
import type { Engine } from "../../application/engine/engine";
import { offeredEntries } from "../../application/ui/menus/menu";
import { makeOrg, makeUser } from "../../testing/records";
import type { MemberRecord } from "../org-records";
import { type MemberPowers, memberEntries } from "./member-entries";

/**
 * With these on by default, a label missing from a row of the table is due to rank or permissions,
 * not to a feature.
 */
const FEATURES = [
  "community-moderation",
  "community-permissions",
  "community-safety",
  "guest-expiry",
  "reports",
];
/**
 * Roles, titles and removal aren't among these, so an admin gets those entries by base role. A
 * plain member with the same permissions goes without them.
 */
const ADMIN = { effective: ["members.nicknames", "members.timeout"], canBan: true };
const NOTHING = { show: () => {}, act: () => {} };

const member = (orgRole: string, given: Partial<MemberRecord> = {}): MemberRecord => ({
  ...makeUser("ben"),
  nickname: null,
  title: null,
  expiresAt: null,
  timeoutUntil: null,
  customRoles: [],
  answersToMe: true,
  orgRole,
  ...given,
});

/**
 * The row's permissions are spread last and so win over the defaults. The engine is a stub with a
 * device alone, whose user id makes the member called "me" the user.
 */
function offered(myRole: string, about: MemberRecord, permissions: object, features = FEATURES): string {
  const powers = {
    engine: { device: { userId: "me" } } as Engine,
    org: makeOrg("o1", { myRole }),
    permissions: {
      isOwner: myRole === "OWNER",
      effective: [],
      canBan: false,
      canLeave: true,
      ...permissions,
    },
    features,
  } as unknown as MemberPowers;
  const entries = offeredEntries(memberEntries(powers, about, NOTHING));
  // Separators are strings and headings have no label, so both turn into empty arrays and vanish.
  return entries
    .flatMap((entry) => (typeof entry === "object" && "label" in entry ? entry.label : []))
    .join(", ");
}

const me = (orgRole: string) => member(orgRole, { id: "me" });
const MODERATING = "Change nickname…, Voice ban…, Report…, Time out…";

test.each<[string, string, MemberRecord, object, string]>([
  [
    "an admin about a member",
    "ADMIN",
    member("MEMBER"),
    ADMIN,
    `Make guest, Edit title…, ${MODERATING}, Remove from community…, Ban…`,
  ],
  ["an admin about an admin", "ADMIN", member("ADMIN"), ADMIN, "Report…"],
  ["an admin about the owner", "ADMIN", member("OWNER"), ADMIN, "Report…"],
  ["an admin about themselves", "ADMIN", me("ADMIN"), ADMIN, "Make member, Make guest, Edit title…"],
  [
    "an owner about another owner",
    "OWNER",
    member("OWNER"),
    { canBan: true },
    "Make admin, Make member, Make guest, Edit title…, Report…, Remove from community…",
  ],
  ["the only owner about themselves", "OWNER", me("OWNER"), { canBan: true, canLeave: false }, "Edit title…"],
  ["a moderator without rank", "MEMBER", member("MEMBER"), ADMIN, `${MODERATING}, Ban…`],
  [
    "a member with a role that removes people",
    "MEMBER",
    member("MEMBER"),
    { effective: ["members.remove"] },
    "Report…, Remove from community…",
  ],
  [
    "a member with a role for titles and base roles",
    "MEMBER",
    member("MEMBER"),
    { effective: ["members.titles", "members.roles"] },
    "Make guest, Edit title…, Report…",
  ],
  [
    "a member with such a role about an admin",
    "MEMBER",
    member("ADMIN"),
    { effective: ["members.titles", "members.roles"] },
    "Report…",
  ],
  [
    "an owner about a bot",
    "OWNER",
    member("MEMBER", { bot: true }),
    {},
    "Make admin, Make guest, Edit title…, Change nickname…, Report…, Time out…, Remove from community…",
  ],
  [
    "a moderator about a member with powers that they lack",
    "MEMBER",
    member("MEMBER", { answersToMe: false }),
    { effective: ["members.titles", "members.roles", "members.remove", "members.timeout"], canBan: true },
    "Report…",
  ],
  ["a member about another", "MEMBER", member("MEMBER"), {}, "Report…"],
  ["a member about themselves", "MEMBER", me("MEMBER"), {}, "Edit title…"],
])("%s", (_, myRole, about, permissions, labels) => {
  expect(offered(myRole, about, permissions)).toBe(labels);
});

test("what the service doesn't offer, and what is over, changes the entries", () => {
  // An end date is set, hence "Change" and not "Set", and the timeout has a minute to run, so it
  // can be ended. Nickname and report are missing because their features are off.
  const guest = member("GUEST", { expiresAt: 1, timeoutUntil: Date.now() + 60_000 });
  expect(offered("OWNER", guest, {}, ["guest-expiry"])).toBe(
    "Change end date…, Make owner, Make admin, Make member, Edit title…, End timeout, Remove from community…",
  );
  // A timeout that ended a millisecond ago counts as none. The end date goes with its feature,
  // though this is a guest too.
  const former = member("GUEST", { timeoutUntil: Date.now() - 1 });
  expect(offered("OWNER", former, {}, [])).toContain("Time out…");
  expect(offered("OWNER", former, {}, [])).not.toContain("end date");
});
