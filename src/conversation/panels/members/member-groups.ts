/** How a community shows who is there: those with roles of their own first, then everybody who is online, then the rest. */
import type { KnownUser } from "../../../application/state/app-state";
import type { MemberRole } from "../../../community/org-records";

export interface Member extends KnownUser {
  /** Their place in the community: "OWNER", "ADMIN", "MEMBER" or another. */
  orgRole: string | null;
}

export interface MemberGroup {
  /** "admin", "online", "bots", "offline", or "role:" and the id of a role. */
  key: string;
  /** The role that stands out by itself; null for the other groups. */
  role: MemberRole | null;
  members: readonly Member[];
}

export type RolesOf = (userId: string) => readonly MemberRole[];

export function isOnline({ presence, online }: Pick<KnownUser, "presence" | "online">): boolean {
  return presence ? presence !== "offline" : online === true;
}

const isOwner = ({ orgRole }: Member) => orgRole === "OWNER";
const isAdmin = (member: Member) => isOwner(member) || member.orgRole === "ADMIN";

const names = new Intl.Collator(undefined, { sensitivity: "base" });
const byName = (one: Member, other: Member) => names.compare(one.displayName, other.displayName);
const ownerFirst = (one: Member, other: Member) =>
  Number(isOwner(other)) - Number(isOwner(one)) || byName(one, other);

function byRolePosition(one: MemberRole, other: MemberRole): number {
  return (one.position ?? 0) - (other.position ?? 0) || names.compare(one.name, other.name);
}

export function groupMembers(members: readonly Member[], rolesOf: RolesOf): MemberGroup[] {
  const groups = new Map<string, { role: MemberRole | null; members: Member[] }>();
  for (const member of members.toSorted(byName)) {
    const role = member.bot || !isOnline(member) ? null : ownGroup(rolesOf(member.id));
    const key = role ? `role:${role.id}` : plainGroup(member);
    const group = groups.get(key);
    if (group) group.members.push(member);
    else groups.set(key, { role, members: [member] });
  }
  const group = (key: string): MemberGroup[] => {
    const found = groups.get(key);
    if (!found) return [];
    const isRanked = found.role !== null || key === "admin";
    return [{ ...found, key, members: isRanked ? found.members.toSorted(ownerFirst) : found.members }];
  };
  const roles = [...groups.values()].flatMap(({ role }) => role ?? []).sort(byRolePosition);
  const present = [...group("admin"), ...roles.flatMap(({ id }) => group(`role:${id}`)), ...group("online")];
  const withOwnerFirst = present.toSorted(
    (one, other) => Number(holdsOwner(other)) - Number(holdsOwner(one)),
  );
  return [...withOwnerFirst, ...group("bots"), ...group("offline")];
}

/** Of several roles that stand out, the highest. */
function ownGroup(roles: readonly MemberRole[]): MemberRole | null {
  return roles.filter(({ hoist }) => hoist).sort(byRolePosition)[0] ?? null;
}

function plainGroup(member: Member): string {
  if (member.bot) return "bots";
  if (!isOnline(member)) return "offline";
  return isAdmin(member) ? "admin" : "online";
}

export function holdsOwner({ members }: MemberGroup): boolean {
  return members.some(isOwner);
}

/** Those of the highest role that has any: one, or two that run into each other. */
export function roleColors(roles: readonly MemberRole[]): readonly string[] {
  const role = roles.toSorted(byRolePosition).find(({ color }) => color !== null);
  return [role?.color, role?.color2].filter((color) => typeof color === "string");
}
