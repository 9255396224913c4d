/*
 * Pins down the order of grouped capabilities, the search through their keys, and who may hand a
 * power on. Entries are made with neutral flags, so each case names only what matters to it.
 */
import { expect, it } from "vitest";
import type { CapabilityEntry } from "../../../contract/communities/role-records";
import { canGrantPermission, groupCapabilities, searchCapabilities } from "./capabilities";

/**
 * The label holds just the key's length, "Do 11" for members.ban, so a search for "ban" can match
 * only through the key.
 */
const entry = (key: string, flags: Partial<CapabilityEntry> = {}): CapabilityEntry => ({
  key,
  category: "",
  label: `Do ${key.length}`,
  description: "",
  admin: false,
  ownerOnly: false,
  guestAllowed: false,
  restrictable: false,
  ...flags,
});

it("puts what it doesn't know last, as the service has it", () => {
  const keys = ["zebra.ride", "messages.embed", "ant.ride", "messages.post", "channels.view"];
  const groups = groupCapabilities(keys.map((key) => entry(key)));
  expect(groups.map(({ label, items }) => [label, ...items.map(({ key }) => key)])).toEqual([
    ["General", "channels.view"],
    ["Text", "messages.post", "messages.embed"],
    ["More", "zebra.ride", "ant.ride"],
  ]);
});

it("finds a capability by a key that its label doesn't show", () => {
  const entries = [entry("members.ban"), entry("members.view")];
  expect(searchCapabilities(entries, " BAN ").map(({ key }) => key)).toEqual(["members.ban"]);
  expect(searchCapabilities(entries, " ")).toHaveLength(2);
});

// The second and third rows show that the entry's own flags come before ownership: even an OWNER
// is refused an admin power without delegating, and an ownerOnly one in any case.
it.each([
  ["OWNER", [], false, {}, true],
  ["OWNER", [], false, { admin: true }, false],
  ["OWNER", [], true, { ownerOnly: true }, false],
  ["ADMIN", ["members.ban"], true, { admin: true }, true],
  ["MEMBER", [], false, {}, false],
])("%s with %o (delegating: %s) and %o: %s", (base, permissions, canDelegate, flags, expected) => {
  const me = { base, permissions, canDelegate, canManage: true, canAssign: true };
  expect(canGrantPermission(entry("members.ban", flags), me)).toBe(expected);
});
