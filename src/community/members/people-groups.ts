/** The directory of a community: those whose highest role stands out come first, under its name. */
import type { MemberRecord, MemberRole } from "../org-records";

export interface PeopleGroup {
  /** Null for everybody else. */
  role: MemberRole | null;
  members: readonly MemberRecord[];
}

const RANKS: readonly (string | null | undefined)[] = ["OWNER", "ADMIN"];

const names = new Intl.Collator(undefined, { sensitivity: "base" });

const inOrder = (one: MemberRole, other: MemberRole) =>
  (one.position ?? 0) - (other.position ?? 0) || names.compare(one.name, other.name);

/** Putting thousands in order takes a while, and a list stays the same object until somebody in it has changed. */
const known = new WeakMap<readonly MemberRecord[], readonly PeopleGroup[]>();

export function groupPeople(members: readonly MemberRecord[]): readonly PeopleGroup[] {
  const groups = known.get(members) ?? grouped(members);
  known.set(members, groups);
  return groups;
}

function grouped(members: readonly MemberRecord[]): readonly PeopleGroup[] {
  const groups = new Map<string | null, { role: MemberRole | null; members: MemberRecord[] }>();
  for (const member of members) {
    const role = member.customRoles.filter(({ hoist }) => hoist).sort(inOrder)[0] ?? null;
    const group = groups.get(role?.id ?? null);
    if (group) group.members.push(member);
    else groups.set(role?.id ?? null, { role, members: [member] });
  }
  return [...groups.values()]
    .sort(byRole)
    .map((group) => ({ ...group, members: byRankAndName(group.members) }));
}

function byRole({ role: one }: PeopleGroup, { role: other }: PeopleGroup): number {
  return one && other ? inOrder(one, other) : Number(one === null) - Number(other === null);
}

/** Those who look after the community are the first to be looked for. */
function byRankAndName(members: readonly MemberRecord[]): MemberRecord[] {
  const rankOf = ({ orgRole }: MemberRecord) =>
    RANKS.includes(orgRole) ? RANKS.indexOf(orgRole) : RANKS.length;
  return members.toSorted(
    (one, other) => rankOf(one) - rankOf(other) || names.compare(one.displayName, other.displayName),
  );
}
