/** What somebody changes about a role before they save it, and the requests that save it. */
import type { RoleExtras, RoleRecord, RolesAnswer } from "../../../contract/communities/role-records";
import type { ApiOwner } from "../../application/api/api";
import { createRole, saveRoleExtras, updateRole } from "./roles-api";

export const ROLE_COLORS = [
  "#C58BE0",
  "#E39B7B",
  "#E3C26F",
  "#6FBF8E",
  "#6FC6C9",
  "#7C9CE3",
  "#E37B9B",
  "#8C8FA3",
] as const;

type AutoMode = RoleExtras["autoAssign"]["mode"];

type RoleLook = {
  name: string;
  description: string;
  color: string | null;
  color2: string | null;
  hoist: boolean;
  mentionable: boolean;
  autoMode: AutoMode;
  /** YYYY-MM-DD, or empty. */
  autoBefore: string;
};

/** Each power is a field of its own, so that what two people change about different ones goes together. */
export type Powers = { readonly [power: `grants ${string}` | `denies ${string}`]: boolean };
export type RoleDraft = RoleLook & Powers;

const NO_EXTRAS: RoleExtras = {
  color2: null,
  mentionable: false,
  autoAssign: { mode: "none", before: null },
};

export function roleDraftFrom(
  { catalog, templates }: Pick<RolesAnswer, "catalog" | "templates">,
  role: RoleRecord | null,
  templateKey?: string,
): RoleDraft {
  const template = templates.find(({ key }) => key === templateKey);
  const from = role ?? template;
  const { color2, mentionable, autoAssign } = role?.extras ?? NO_EXTRAS;
  const look: RoleLook = {
    name: from?.name ?? "",
    description: from?.description ?? "",
    color: from ? (from.color ?? null) : ROLE_COLORS[0],
    color2,
    hoist: role?.hoist ?? false,
    mentionable,
    autoMode: autoAssign.mode,
    autoBefore: autoAssign.before === null ? "" : new Date(autoAssign.before).toISOString().slice(0, 10),
  };
  const keys = catalog.map(({ key }) => key);
  return { ...powersFrom(keys, from?.permissions ?? [], from?.denies ?? []), ...look };
}

/** Powers that the catalogue doesn't know are kept as they are. */
export function powersFrom(
  catalog: readonly string[],
  permissions: readonly string[],
  denies: readonly string[] = [],
): Powers {
  const keys = new Set([...catalog, ...permissions, ...denies]);
  return Object.fromEntries(
    [...keys].flatMap((key) => [
      [`grants ${key}`, permissions.includes(key)],
      [`denies ${key}`, denies.includes(key)],
    ]),
  );
}

export function powersIn(draft: Powers, kind: "grants" | "denies"): string[] {
  return Object.entries(draft).flatMap(([field, isSet]) =>
    isSet === true && field.startsWith(`${kind} `) ? [field.slice(kind.length + 1)] : [],
  );
}

/** Makes the same changes to powers that somebody else may have changed as well. */
export function changedAlike(latest: Powers, before: Powers, after: Powers): Powers {
  const known = new Map(Object.entries(before));
  const changes = Object.entries(after).filter(([field, isSet]) => isSet !== known.get(field));
  return { ...latest, ...Object.fromEntries(changes) };
}

/** Null when they are as they were. */
function changedRoleExtras(
  draft: Pick<RoleDraft, "color" | "color2" | "mentionable" | "autoMode" | "autoBefore">,
  role: Pick<RoleRecord, "extras">,
): Partial<RoleExtras> | null {
  const known = role.extras ?? NO_EXTRAS;
  const color2 = draft.color === null ? null : draft.color2;
  const { mentionable, autoMode: mode, autoBefore } = draft;
  const before = mode === "joined_before" && autoBefore ? Date.parse(autoBefore) : null;
  const isGivenAnew = mode !== known.autoAssign.mode || before !== known.autoAssign.before;
  const changes = {
    ...(color2 !== known.color2 && { color2 }),
    ...(mentionable !== known.mentionable && { mentionable }),
    ...(isGivenAnew && { autoAssign: { mode, before } }),
  };
  return Object.keys(changes).length > 0 ? changes : null;
}

export function autoAssignConflictText(mode: AutoMode, grants: number, denies: number): string | null {
  if (mode === "none" || grants + denies === 0) return null;
  return "A role given automatically can't carry permissions or restrictions. Clear them on Permissions, or give it to Nobody.";
}

interface NewRole {
  orgId: string;
  template?: string;
  requestId: string;
  /** The role exists from then on, whatever becomes of the rest. */
  onMade: (role: RoleRecord) => void;
}

export interface RoleParts {
  /** What the service may not have. */
  withHoist: boolean;
  withExtras: boolean;
}

export async function saveRole(
  owner: ApiOwner,
  role: RoleRecord | NewRole,
  draft: RoleDraft,
  { withHoist, withExtras }: RoleParts,
): Promise<RoleRecord> {
  const look = {
    name: draft.name.trim(),
    description: draft.description.trim() || null,
    color: draft.color,
    ...(withHoist && { hoist: draft.hoist }),
  };
  const powers = { permissions: powersIn(draft, "grants"), denies: powersIn(draft, "denies") };
  const saveExtras = (saved: RoleRecord) => {
    const extras = withExtras ? changedRoleExtras(draft, saved) : null;
    return extras ? saveRoleExtras(owner, saved, extras) : saved;
  };
  if ("onMade" in role) {
    const { orgId, template, requestId, onMade } = role;
    const made = await createRole(owner, orgId, { ...look, ...powers, template, requestId });
    onMade(made);
    return saveExtras(made);
  }
  const wasAutomatic = (role.extras ?? NO_EXTRAS).autoAssign.mode !== "none";
  if (!withExtras || !wasAutomatic || draft.autoMode !== "none") {
    return saveExtras(await updateRole(owner, role, { ...look, ...powers }));
  }
  // The service takes no powers for a role as long as people get it by themselves.
  return updateRole(owner, await saveExtras(await updateRole(owner, role, look)), powers);
}
