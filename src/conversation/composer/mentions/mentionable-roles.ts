import { useMemo } from "react";
import { useServed } from "../../../application/state/use-served";
import { activeRolesOf, knownRoles } from "../../../community/roles/known-roles";
import type { MentionableRole } from "./mentions";

/** The roles of a community that a message can call, as soon as there are new ones. With `any`, all of them. */
export function useMentionableRoles(orgId: string | null, any: boolean): readonly MentionableRole[] {
  const { value } = useServed(knownRoles, orgId);
  return useMemo(() => {
    const roles = value ? activeRolesOf(value) : [];
    return roles
      .filter(({ extras }) => any || extras?.mentionable)
      .map(({ id, name, color = null }) => ({ id, name, color }));
  }, [value, any]);
}
