/** Which emoji of a message can give which role. */
import { bareEmoji } from "../text/emoji";

export const MAX_REACTION_ROLES = 20;
const REACTION_ROLE_EMOJI_MAX = 64;

export interface ReactionRoleRow {
  emoji: string;
  /** Empty until one is picked. */
  roleId: string;
}

/** The first problem; null where there is none. An empty list takes all of them away. */
export function validateReactionRoles(rows: readonly ReactionRoleRow[]): string | null {
  const isEmoji = ({ emoji }: ReactionRoleRow) =>
    emoji.trim() !== "" && [...emoji].length <= REACTION_ROLE_EMOJI_MAX;
  const isRepeated = (values: readonly string[]) => new Set(values).size < values.length;
  if (rows.length > MAX_REACTION_ROLES)
    return `A message takes ${MAX_REACTION_ROLES} reaction roles at most.`;
  if (rows.some(({ roleId }) => !roleId)) return "Pick a role for every emoji.";
  if (!rows.every(isEmoji)) return "Every row needs one emoji.";
  if (isRepeated(rows.map(({ emoji }) => bareEmoji(emoji)))) return "Each emoji can give one role.";
  if (isRepeated(rows.map(({ roleId }) => roleId))) return "Each role can be given by one emoji.";
  return null;
}
