/** The powers in a community: in which order and groups lists show them, and who may hand them on. */
import type { CapabilityEntry, RolesAnswer } from "../../../contract/communities/role-records";
import { textFinder } from "../../../contract/text/searching";
import type { OrgPermissions } from "../org-records";

/**
 * The order here is the order on screen, for the groups and for the keys within them. A key
 * belongs in one group only, since it would be shown once for each place it stands in.
 */
const GROUPS = [
  {
    key: "general",
    label: "General",
    keys: [
      "channels.view",
      "channels.manage",
      "channels.create",
      "channels.visibility",
      "roles.view",
      "roles.manage",
      "expressions.manage",
      "workspace.edit",
      "webhooks.manage",
      "audit.view",
      "members.view",
      "members.invite",
      "members.invites.manage",
      "members.nickname",
      "members.nicknames",
      "members.titles",
    ],
  },
  {
    key: "membership",
    label: "Membership",
    keys: [
      "members.remove",
      "members.ban",
      "members.timeout",
      "members.approve",
      "members.roles",
      "roles.assign",
      "reports.view",
    ],
  },
  {
    key: "text",
    label: "Text",
    keys: [
      "messages.post",
      "messages.embed",
      "messages.attach",
      "messages.voice",
      "messages.react",
      "messages.external_emoji",
      "messages.polls",
      "messages.big_text",
      "messages.mention_all",
      "messages.manage",
      "messages.bypass_slowmode",
      "messages.announce",
      "threads.create",
      "threads.post",
      "threads.manage",
      "messages.history",
    ],
  },
  {
    key: "voice",
    label: "Voice",
    keys: ["voice.connect", "voice.speak", "voice.mute_members", "voice.move_members"],
  },
  {
    key: "advanced",
    label: "Advanced",
    keys: ["roles.delegate", "workspace.usage.view", "workspace.transfer", "workspace.delete"],
  },
] as const;

/**
 * Typed as plain strings so that any key from the service can be looked up, not just the literal
 * ones above.
 */
const LISTED: ReadonlySet<string> = new Set(GROUPS.flatMap(({ keys }): readonly string[] => keys));

interface CapabilityGroup<Entry> {
  key: string;
  label: string;
  items: Entry[];
}

/** What the service has and this table doesn't know comes last, in the service's order. */
export function groupCapabilities<Entry extends { key: string }>(
  entries: readonly Entry[],
): CapabilityGroup<Entry>[] {
  // Walks the table's keys and picks the entries for each, so the order of the input doesn't
  // matter: messages.embed before messages.post still comes out with post first. A key without an
  // entry adds nothing.
  const known = GROUPS.map(({ key, label, keys }) => ({
    key,
    label,
    items: keys.flatMap((wanted) => entries.filter((entry) => entry.key === wanted)),
  }));
  const more = { key: "more", label: "More", items: entries.filter(({ key }) => !LISTED.has(key)) };
  // Groups left empty are dropped, so no entries at all give an empty list.
  return [...known, more].filter(({ items }) => items.length > 0);
}

export function searchCapabilities<Entry extends { key: string; label: string; description?: string | null }>(
  entries: readonly Entry[],
  query: string,
): Entry[] {
  // The key is searched along with the label and the description. Matches keep their order, and a
  // blank query finds everything.
  const isFound = textFinder(query);
  return entries.filter(({ key, label, description }) => isFound(label, description, key));
}

/**
 * The entry's flags are checked first and hold for owners too. After that an owner may grant
 * anything, and others only what they have themselves: an ADMIN who holds members.ban and may
 * delegate can pass it on even when it is an admin power.
 */
export function canGrantPermission(entry: CapabilityEntry, me: RolesAnswer["me"]): boolean {
  if (entry.ownerOnly || (entry.admin && !me.canDelegate)) return false;
  return me.base === "OWNER" || me.permissions.includes(entry.key);
}

const MODERATING = ["members.timeout", "members.ban", "members.remove", "reports.view"];

/**
 * Any single one of the listed powers is enough, so somebody who can only see reports counts as
 * well.
 */
export function isModerator({
  isOwner,
  canManageOrg,
  effective,
}: Pick<OrgPermissions, "isOwner" | "canManageOrg" | "effective">): boolean {
  return isOwner || canManageOrg || MODERATING.some((key) => effective.includes(key));
}
