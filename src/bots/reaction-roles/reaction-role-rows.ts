/** What the dialog offers: emoji to begin with, a row for each, and the roles that it can give. */
import { MAX_REACTION_ROLES, type ReactionRoleRow } from "../../../contract/bots/reaction-role-rules";
import type { RolesAnswer } from "../../../contract/communities/role-records";

export const REACTION_ROLE_QUICK_EMOJI = [
  "✅",
  "🎮",
  "🎨",
  "🎵",
  "📢",
  "🔴",
  "🟢",
  "🔵",
  "⭐",
  "🔥",
] as const;

/** An emoji that already has its row changes nothing. */
export function addReactionRoleRow(
  rows: readonly ReactionRoleRow[],
  picked: string,
): readonly ReactionRoleRow[] {
  const emoji = picked.trim();
  const isFull = rows.length >= MAX_REACTION_ROLES;
  if (!emoji || isFull || rows.some((row) => row.emoji === emoji)) return rows;
  return [...rows, { emoji, roleId: "" }];
}

/** Those that this member may give, and that bring no power over others. */
export function assignableReactionRoles({ roles, catalog }: Pick<RolesAnswer, "roles" | "catalog">) {
  const powers = new Set(catalog.flatMap(({ key, admin }) => (admin ? [key] : [])));
  return roles.filter(
    ({ archived, canAssign, permissions }) =>
      !archived && canAssign && !permissions.some((key) => powers.has(key)),
  );
}
