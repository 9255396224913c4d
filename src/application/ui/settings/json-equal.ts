/** The order of the keys counts; what is missing is the same as null. */
export function jsonEqual(one: unknown, other: unknown): boolean {
  return JSON.stringify(one ?? null) === JSON.stringify(other ?? null);
}

/** The members that aren't as they were: nothing else needs to go out, for somebody else may have changed it. */
export function changedMembers<Whole extends object>(saved: Whole, next: Whole): Partial<Whole> {
  const members = Object.entries(next) as [keyof Whole, unknown][];
  const changed = members.filter(([member, value]) => !jsonEqual(saved[member], value));
  return Object.fromEntries(changed) as Partial<Whole>;
}
