/** What a change makes of a role, in words for the log. */
import { type Capability, capabilityEntry } from "../rights/capabilities";
import type { RoleRecord } from "../rights/records";

type Powers = Pick<RoleRecord, "permissions" | "denies">;

export function describeRoleChange(before: RoleRecord | null, after: RoleRecord): string {
  const renamed = before && before.name !== after.name ? [`was ${before.name}`] : [];
  const isGivenAnew = JSON.stringify(before?.autoAssign) !== JSON.stringify(after.autoAssign);
  return [
    after.name,
    ...renamed,
    ...describePowers(before ?? { permissions: [], denies: [] }, after),
    ...(before && isGivenAnew ? [describeGiving(after)] : []),
  ].join(" · ");
}

export function describePowers(before: Powers, after: Powers): string[] {
  return [
    ...describeNew("gives", before.permissions, after.permissions),
    ...describeNew("no longer gives", after.permissions, before.permissions),
    ...describeNew("restricts", before.denies, after.denies),
    ...describeNew("no longer restricts", after.denies, before.denies),
  ];
}

function describeNew(does: string, known: readonly Capability[], keys: readonly Capability[]): string[] {
  const labels = keys.filter((key) => !known.includes(key)).map((key) => capabilityEntry(key).label);
  return labels.length > 0 ? [`${does}: ${labels.join(", ")}`] : [];
}

function describeGiving({ autoAssign: { mode, before } }: RoleRecord): string {
  if (mode === "none") return "no longer given automatically";
  const day = new Date(before ?? 0).toISOString().slice(0, 10);
  return mode === "everyone" ? "given to everyone" : `given to everyone who joined before ${day}`;
}

/** Which of them was moved; null where it was more than one. */
export function findMoved(before: readonly RoleRecord[], after: readonly RoleRecord[]): RoleRecord | null {
  const without = (roles: readonly RoleRecord[], moved: RoleRecord) =>
    roles
      .filter((role) => role !== moved)
      .map(({ id }) => id)
      .join();
  return after.find((role) => without(before, role) === without(after, role)) ?? null;
}
