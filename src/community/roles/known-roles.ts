/** The roles of a community as its settings show them: asked for once, and again whenever they may have changed. */
import { useMemo } from "react";
import type { RoleRecord, RolesAnswer } from "../../../contract/communities/role-records";
import type { Engine } from "../../application/engine/engine";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import { invalidateMemberDisplay } from "../members/member-display";
import { fetchCommunityRoles, type RoleChoice } from "./roles-api";

export const knownRoles = serviceCache({ load: fetchCommunityRoles, follows: "communitiesRev" });

/** After a change: names wear the colours of their roles everywhere. Never fails, for the change has been made. */
export async function reloadRoles(engine: Engine, orgId: string): Promise<void> {
  invalidateMemberDisplay(engine, orgId);
  await knownRoles(engine).refresh(orgId);
}

/** The roles that something can be given to; none until they are known. */
export function useActiveRoleChoices(orgId: string | null): readonly RoleChoice[] {
  const { value } = useServed(knownRoles, orgId);
  return useMemo(() => (value ? activeRolesOf(value).map(choiceOf) : []), [value]);
}

/** Those that this member may give, and that bring no power over others: settings give no more to people than that. */
export function givableRolesOf({ roles, catalog }: Pick<RolesAnswer, "roles" | "catalog">): RoleRecord[] {
  const powers = new Set(catalog.flatMap(({ key, admin }) => (admin ? [key] : [])));
  return roles.filter(
    ({ archived, canAssign, permissions }) =>
      !archived && canAssign && !permissions.some((key) => powers.has(key)),
  );
}

/** With those that a setting gives already, whoever has chosen them. */
export function useGivableRoleChoices(orgId: string, chosen: readonly string[]): readonly RoleChoice[] {
  const { value } = useServed(knownRoles, orgId);
  const ids = chosen.join();
  return useMemo(() => {
    if (!value) return [];
    const givable = new Set([...ids.split(","), ...givableRolesOf(value).map(({ id }) => id)]);
    return activeRolesOf(value).flatMap((role) => (givable.has(role.id) ? [choiceOf(role)] : []));
  }, [value, ids]);
}

function choiceOf({ id, name, color = null }: RoleRecord): RoleChoice {
  return { id, name, color };
}

/** The highest first. A role that says nothing of its place stands where the service has it. */
function sortRolesByPosition(roles: readonly RoleRecord[]): RoleRecord[] {
  const places = new Map(roles.map((role, index) => [role, role.position ?? index]));
  return roles.toSorted((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0));
}

export function activeRolesOf({ roles }: Pick<RolesAnswer, "roles">): RoleRecord[] {
  return sortRolesByPosition(roles.filter(({ archived }) => !archived));
}

/** Whoever is missing, or is to stand beside themselves, changes nothing. */
export function moveItemBeside<Item>(
  items: readonly Item[],
  moving: Item,
  target: Item,
  place: "before" | "after",
): Item[] {
  if (moving === target || !items.includes(moving) || !items.includes(target)) return [...items];
  const others = items.filter((item) => item !== moving);
  return others.toSpliced(others.indexOf(target) + (place === "after" ? 1 : 0), 0, moving);
}
