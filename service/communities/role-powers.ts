/** Nobody hands on, or gives back, powers that they don't hold themselves. */
import { ApiFailure } from "../failure";
import { CAPABILITIES, type Capability, capabilityEntry } from "../rights/capabilities";
import type { BaseRole, RoleRecord } from "../rights/records";
import type { Rights } from "../rights/rights";

type Powers = Pick<RoleRecord, "permissions" | "denies">;

/** Powers that stay with the people who look after the community. */
export const ALLOWED_FOR_EVERYONE = CAPABILITIES.filter((key) => {
  const { admin, ownerOnly } = capabilityEntry(key);
  return !admin && !ownerOnly;
});

export function beyondPowers(): ApiFailure {
  return new ApiFailure(403, "forbidden", "You can only hand on powers that you hold yourself.");
}

/** Whether somebody holds all that a role gives and takes: who is restricted by one can't lift that. */
export function isWithin({ permissions, denies }: Powers, rights: Rights): boolean {
  return [...permissions, ...denies].every((key) => rights.has(key));
}

/** Such roles are given by people alone. */
export function isAdministrative({ permissions }: Pick<Powers, "permissions">): boolean {
  return permissions.some((key) => capabilityEntry(key).admin || capabilityEntry(key).ownerOnly);
}

/** Looks at what a role comes to grant or restrict by a change. */
export function mayGive(
  { role, rights }: { role: BaseRole; rights: Rights },
  before: Powers | null,
  after: Powers,
): boolean {
  const mayGrant = (key: Capability) => {
    const { admin, ownerOnly } = capabilityEntry(key);
    return !ownerOnly && (!admin || rights.has("roles.delegate")) && (role === "OWNER" || rights.has(key));
  };
  const isChanged = (key: Capability) =>
    after.denies.includes(key) !== (before?.denies.includes(key) ?? false);
  return (
    after.permissions.every((key) => before?.permissions.includes(key) || mayGrant(key)) &&
    CAPABILITIES.filter(isChanged).every((key) => capabilityEntry(key).restrictable && rights.has(key))
  );
}

export function mayGiveEveryone(
  rights: Rights,
  before: readonly Capability[],
  after: readonly Capability[],
): boolean {
  return CAPABILITIES.filter((key) => before.includes(key) !== after.includes(key)).every(
    (key) => ALLOWED_FOR_EVERYONE.includes(key) && rights.has(key),
  );
}
