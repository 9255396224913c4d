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
