/** Roles that members give themselves by reacting to a message. */
import * as v from "valibot";
import { lenientAbsent, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

const ReactionRole = record({
  emoji: v.string(),
  roleId: v.string(),
  roleName: v.string(),
  roleColor: orNull(v.string()),
});

/**
 * Both the GET and the PUT answer in this shape. Without a rev the record still reads, and the
 * next save then goes out with no baseRev.
 */
const ReactionRoleRecord = record({
  messageId: v.string(),
  channelId: v.string(),
  reactionRoles: v.array(ReactionRole),
  /** Sent back when they are saved: the service refuses those that were made from earlier ones. */
  rev: lenientAbsent(v.string()),
  setBy: orNull(v.string()),
  setAt: orNull(v.number()),
});
type ReactionRoleRecord = v.InferOutput<typeof ReactionRoleRecord>;

interface ReactionRolePlace {
  orgId: string;
  channelId: string;
  messageId: string;
}

/**
 * Reading, saving and clearing share this one address and differ by method.
 */
function reactionRolesPath({ orgId, channelId, messageId }: ReactionRolePlace): string {
  return path`/v1/orgs/${orgId}/channels/${channelId}/messages/${messageId}/reaction-roles`;
}

export function fetchReactionRoles({ api }: ApiOwner, place: ReactionRolePlace): Promise<ReactionRoleRecord> {
  return api.json("GET", reactionRolesPath(place), ReactionRoleRecord);
}

/**
 * Sends the complete list, so a row that is left out is meant to be gone. The baseRev has to be
 * the rev of the record that the rows were edited from, not one fetched later without looking at
 * it.
 */
export function saveReactionRoles(
  { api }: ApiOwner,
  place: ReactionRolePlace,
  reactionRoles: readonly { emoji: string; roleId: string }[],
  baseRev: string | undefined,
): Promise<ReactionRoleRecord> {
  return api.json("PUT", reactionRolesPath(place), ReactionRoleRecord, { body: { reactionRoles, baseRev } });
}

/**
 * Waits for the answer but drops it, so a caller learns of success by the promise resolving and of
 * failure by it rejecting.
 */
export async function clearReactionRoles(
  { api }: ApiOwner,
  place: ReactionRolePlace,
  baseRev: string | undefined,
): Promise<void> {
  await api.call("DELETE", reactionRolesPath(place), { body: { baseRev } });
}
