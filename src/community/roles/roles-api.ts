/** The roles of a community: who may do what, and who holds them. */
import * as v from "valibot";
import {
  EveryonePermissions,
  RoleExtras,
  RoleMemberEntry,
  RoleRecord,
  RolesAnswer,
} from "../../../contract/communities/role-records";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

/**
 * Each answer wraps its content in one named field. These describe the wrapping for api.json, and
 * the functions below unwrap it, so that callers see only the role, the list or the permissions.
 */
const RoleAnswer = record({ role: RoleRecord });
const EveryoneAnswer = record({ everyone: EveryonePermissions });
const ExtrasAnswer = record({
  extras: RoleExtras,
  /** Of the whole role, where they count for it. */
  rev: v.optional(v.number()),
});
const HoldersAnswer = record({ members: v.array(RoleMemberEntry) });

/** Also those that are archived. */
export function fetchCommunityRoles({ api }: ApiOwner, orgId: string): Promise<RolesAnswer> {
  return api.json("GET", path`/v1/orgs/${orgId}/roles?includeArchived=true`, RolesAnswer);
}

/**
 * A new role needs all of these but hoist, while a change may send any part of them.
 */
interface RoleFields {
  name: string;
  description: string | null;
  color: string | null;
  permissions: readonly string[];
  denies: readonly string[];
  hoist?: boolean;
}

/** `requestId` stays the same while one role is being tried for. */
export async function createRole(
  { api }: ApiOwner,
  orgId: string,
  fields: RoleFields & { template?: string; requestId?: string },
): Promise<RoleRecord> {
  // The template and the requestId travel in the body beside the fields. A second attempt with the
  // same requestId gets the role that the first one made, even if the first answer never arrived.
  return (await api.json("POST", path`/v1/orgs/${orgId}/roles`, RoleAnswer, { body: fields })).role;
}

/** The service refuses a change that began before somebody else's. */
export async function updateRole(
  { api }: ApiOwner,
  { id, rev }: Pick<RoleRecord, "id" | "rev">,
  changes: Partial<RoleFields> & { archived?: boolean },
): Promise<RoleRecord> {
  // baseRev is the rev of the role that the caller last saw. It must come from the record the
  // changes were based on: a rev fetched just before sending would let them overwrite somebody
  // else's without a word.
  const body = { baseRev: rev, ...changes };
  return (await api.json("PATCH", path`/v1/roles/${id}`, RoleAnswer, { body })).role;
}

export async function deleteRole({ api }: ApiOwner, roleId: string): Promise<void> {
  await api.call("DELETE", path`/v1/roles/${roleId}`);
}

/** Answers the role as it is with them. */
export async function saveRoleExtras(
  { api }: ApiOwner,
  role: RoleRecord,
  changes: Partial<RoleExtras>,
): Promise<RoleRecord> {
  const place = path`/v1/roles/${role.id}/extras`;
  // Where the answer has no rev, the role's own stays. With role.rev at 4, an answer with rev 5
  // gives 5, and one without gives 4. The next updateRole sends this number as its baseRev, so a
  // missed step would have it refused.
  const { extras, rev = role.rev } = await api.json("PUT", place, ExtrasAnswer, { body: changes });
  // Only the extras and the rev are from the service. Everything else is copied from the role
  // passed in, so that has to be the newest record, such as the one updateRole has just returned.
  return { ...role, extras, rev };
}

/** The highest first. */
export async function saveRoleOrder(
  { api }: ApiOwner,
  orgId: string,
  roleIds: readonly string[],
  baseRev?: string,
): Promise<void> {
  // Sends the whole order, not a single move. A caller that wants one role moved has to apply the
  // move to the newest order first, and baseRev lets the service notice if that order has changed
  // since.
  await api.call("PUT", path`/v1/orgs/${orgId}/roles/order`, { body: { roleIds, baseRev } });
}

export async function saveEveryonePermissions(
  { api }: ApiOwner,
  orgId: string,
  permissions: readonly string[],
  baseRev?: string,
): Promise<EveryonePermissions> {
  const place = path`/v1/orgs/${orgId}/roles/everyone`;
  // The list replaces what was there: a key that is left out is taken away from everyone. Callers
  // have to start from the current permissions and not send only what they add.
  return (await api.json("PUT", place, EveryoneAnswer, { body: { permissions, baseRev } })).everyone;
}

export async function fetchRoleMembers({ api }: ApiOwner, roleId: string): Promise<RoleMemberEntry[]> {
  return (await api.json("GET", path`/v1/roles/${roleId}/members`, HoldersAnswer, { isLarge: true })).members;
}

export async function addRoleMember({ api }: ApiOwner, roleId: string, userId: string): Promise<void> {
  // The role and the person are both in the path, so repeating the request asks for the same state
  // and not for a second membership. The body has nothing left to say.
  await api.call("PUT", path`/v1/roles/${roleId}/members/${userId}`, { body: {} });
}

export async function removeRoleMember({ api }: ApiOwner, roleId: string, userId: string): Promise<void> {
  await api.call("DELETE", path`/v1/roles/${roleId}/members/${userId}`);
}

/**
 * As much of a role as is needed to name it and show its colour in a choice.
 */
export interface RoleChoice {
  id: string;
  name: string;
  color: string | null;
}
