/** The roles of a community that a message can call. They are asked for once. */
import { type Engine, engineMemory } from "../../application/engine/engine";
import { fetchCommunityRoles } from "../../community/roles/roles-api";
import type { MentionableRole } from "./mentions";

const known = engineMemory(() => new Map<string, Promise<MentionableRole[]>>());

export function fetchMentionableRoles(engine: Engine, orgId: string): Promise<MentionableRole[]> {
  const asked = known(engine).get(orgId);
  if (asked) return asked;
  const roles = loadRoles(engine, orgId);
  known(engine).set(orgId, roles);
  // The next one who asks tries again.
  roles.catch(() => known(engine).delete(orgId));
  return roles;
}

async function loadRoles(engine: Engine, orgId: string): Promise<MentionableRole[]> {
  const { roles } = await fetchCommunityRoles(engine, orgId);
  return roles
    .filter(({ archived }) => !archived)
    .map(({ id, name, color, extras }) => ({
      id,
      name,
      color: color ?? null,
      mentionable: extras?.mentionable ?? false,
    }));
}
