/** What the dialog offers: emoji to begin with, and a row for each. */
import { MAX_REACTION_ROLES, type ReactionRoleRow } from "../../../contract/bots/reaction-role-rules";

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
