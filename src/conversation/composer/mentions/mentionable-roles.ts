import type { Engine } from "../../../application/engine/engine";
import { activeRolesOf, knownRoles } from "../../../community/roles/known-roles";
import type { MentionableRole } from "./mentions";

/** The roles of a community that a message can call. */
export async function fetchMentionableRoles(engine: Engine, orgId: string): Promise<MentionableRole[]> {
  return activeRolesOf(await knownRoles(engine).fetch(orgId)).map(({ id, name, color = null, extras }) => {
    return { id, name, color, mentionable: extras?.mentionable ?? false };
  });
}
