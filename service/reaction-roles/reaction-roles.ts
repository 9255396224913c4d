/** Whoever reacts to a message with a certain emoji gets its role, and loses it by taking the reaction off. */
import * as v from "valibot";
import { validateReactionRoles } from "../../contract/bots/reaction-role-rules";
import { parseLoneShortcode } from "../../contract/messages/expression-rules";
import { bareEmoji, isEmoji } from "../../contract/text/emoji";
import { signedInUser } from "../accounts/sessions";
import { giveRole, takeRole } from "../communities/role-holders";
import { holdsPowersOf, isAdministrative, mayHandOn } from "../communities/role-powers";
import { messageGone } from "../conversations/messages/message-gone";
import { reactionKind } from "../conversations/messages/reactions";
import type { EventRecord, MessageRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { hasEmoji } from "../expressions/expressions";
import { ApiFailure, unlessRefused } from "../failure";
import type { Call } from "../http";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { memberAccess, visibleConversation } from "../rights/access";
import { log } from "../rights/activity-log";
import type { Capability } from "../rights/capabilities";
import { announceOrg } from "../rights/org-members";
import type { OrgRecord, RoleRecord } from "../rights/records";
import { demand, orgMemberId, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { wasTaken } from "../rights/taken-roles";
import type { Routes } from "../router";
import type { Service } from "../service";

/**
 * One record for each message. A message without roles has no record at all, rather than one with
 * an empty list.
 */
interface ReactionRolesRecord {
  /** The message's. */
  id: string;
  /**
   * Finds the messages to look through when somebody comes back to the community.
   */
  orgId: string;
  channelId: string;
  roles: readonly ReactionRole[];
  setBy: string;
  setAt: number;
}

interface ReactionRole {
  /**
   * As it was saved. Comparisons go through bareEmoji or reactionKind, because the same emoji can
   * be written in more than one way.
   */
  emoji: string;
  roleId: string;
  /** What whoever chose the role held then. It isn't given any more once it holds something else. */
  within: readonly Capability[];
}

function reactionRoleTable({ store }: Service) {
  return store.table<ReactionRolesRecord>("reaction_roles");
}

const rolesBody = v.object({
  reactionRoles: v.array(
    v.object({ emoji: v.pipe(v.string(), v.trim(), v.maxLength(128)), roleId: v.string() }),
  ),
  baseRev,
});
const clearBody = v.object({ baseRev });

export function reactionRoleRoutes(service: Service): Routes {
  const place = "/v1/orgs/:org/channels/:channel/messages/:message/reaction-roles";
  return {
    [`GET ${place}`]: (call) => describe(service, opened(service, call).messageId, call.param("channel")),

    [`PUT ${place}`]: async (call) => {
      // The body is awaited before anything is looked up. After it nothing waits, so no other
      // request can change the roles between checkBase and the write.
      const { reactionRoles, baseRev } = await call.json(rolesBody);
      const { standing, messageId } = opened(service, call);
      const channelId = call.param("channel");
      const problem = validateReactionRoles(reactionRoles);
      if (problem) throw new ApiFailure(400, "invalid_request", problem);
      const known = rolesOn(service, messageId);
      checkBase(baseRev, known);
      // The whole list is checked before the first write: one refused role throws, and what was
      // set before stays as it was.
      const roles = reactionRoles.map((wanted) => checked(service, standing, wanted, known));
      // The roles and the note in the activity log are written together.
      service.store.together(() => {
        const { org, userId: setBy } = standing;
        const kept = { id: messageId, orgId: org.id, channelId, roles, setBy, setAt: service.now() };
        // Saving an empty list is the same as DELETE. Members keep the roles that they already
        // have.
        if (roles.length === 0) reactionRoleTable(service).remove(messageId);
        else reactionRoleTable(service).put(kept);
        note(service, standing);
      });
      return describe(service, messageId, channelId);
    },

    [`DELETE ${place}`]: async (call) => {
      const { baseRev } = await call.json(clearBody);
      const { standing, messageId } = opened(service, call);
      checkBase(baseRev, rolesOn(service, messageId));
      service.store.together(() => {
        reactionRoleTable(service).remove(messageId);
        note(service, standing);
      });
      return { ok: true };
    },
  };
}

function rolesOn(service: Service, messageId: string): readonly ReactionRole[] {
  return reactionRoleTable(service).get(messageId)?.roles ?? [];
}

/**
 * The common gate of all three routes, so even reading needs roles.assign. Membership and rights
 * are checked before the message is looked up.
 */
function opened(service: Service, call: Call): { standing: Standing; messageId: string } {
  const { user } = signedInUser(service, call);
  const standing = standingIn(service, call.param("org"), user.id);
  const { conversation } = memberAccess(service, call.param("channel"), user.id);
  demand(standing.rights, "roles.assign", "You can't assign roles here.");
  const message = conversationTables(service).messages.get(call.param("message"));
  // A missing message, a deleted one and one from another channel end in the same failure. The
  // channel must also belong to the community in the path, or rights in one community would reach
  // into another.
  const isThere = message?.conversationId === conversation.id && !message.deleted;
  if (isThere && conversation.orgId === standing.org.id) return { standing, messageId: message.id };
  throw messageGone();
}

function note(service: Service, { org, userId }: Standing): void {
  log(service, org.id, userId, { action: "role.reactions" });
}

/** What was chosen before stays, whoever saves it again. */
function checked(
  service: Service,
  standing: Standing,
  { emoji, roleId }: Pick<ReactionRole, "emoji" | "roleId">,
  known: readonly ReactionRole[],
): ReactionRole {
  const { org, rights } = standing;
  const name = parseLoneShortcode(emoji);
  // A name between colons is looked up among the community's own emojis; anything else must be a
  // standard emoji.
  const isKnown = name === null ? isEmoji(emoji) : hasEmoji(service, org.id, name);
  if (!isKnown) throw new ApiFailure(400, "invalid_emoji", `There is no emoji ${emoji} here.`);
  // Matched by role, so its emoji may change. The old within is kept: if somebody with more rights
  // saves the list again, the role may still hold only what the first person could give.
  const before = known.find((one) => one.roleId === roleId);
  if (before) return { ...before, emoji };
  const role = givable(service, org.id, { roleId, within: [...rights] });
  // mayHandOn looks at the person who saves, so it is asked only here. givable is asked again
  // whenever the role is about to be given.
  if (role && mayHandOn(service, standing, role)) return { emoji, roleId, within: [...rights] };
  const message = "One of the roles can't be given by a reaction.";
  throw new ApiFailure(403, "role_not_givable", message);
}

function givable(
  service: Service,
  orgId: string,
  { roleId, within }: Pick<ReactionRole, "roleId" | "within">,
): RoleRecord | null {
  const role = orgTables(service).roles.get(roleId);
  // A role that no longer exists fails at the first comparison, so the checks after it can rely on
  // there being one.
  const isGood =
    role?.orgId === orgId &&
    !role.archived &&
    !isAdministrative(role) &&
    holdsPowersOf(role, new Set(within));
  return isGood ? role : null;
}

function describe(service: Service, messageId: string, channelId: string) {
  // Roles that have been deleted are left out of the list, but the revision is taken from all that
  // is stored. It has to be, because checkBase compares with the stored list.
  const known = reactionRoleTable(service).get(messageId);
  const roles = rolesOn(service, messageId);
  const shown = roles.flatMap(({ emoji, roleId }) => {
    const role = orgTables(service).roles.get(roleId);
    return role ? [{ emoji, roleId, roleName: role.name, roleColor: role.color }] : [];
  });
  return {
    messageId,
    channelId,
    reactionRoles: shown,
    rev: revisionOf(roles),
    setBy: known?.setBy ?? null,
    setAt: known?.setAt ?? null,
  };
}

export function followReaction(service: Service, { payload, senderUserId }: EventRecord): void {
  const { type, target, emoji, add } = payload;
  // Other kinds of events come through here as well and are passed over.
  if (type !== "reaction" || target === undefined || emoji === undefined) return;
  const known = reactionRoleTable(service).get(target);
  const chosen = known?.roles.find((one) => bareEmoji(one.emoji) === bareEmoji(emoji));
  // Only an explicit false takes the role away; a missing add counts as reacting.
  if (known && chosen) changeRole(service, known.orgId, chosen, senderUserId, add !== false);
}

/** Whoever comes back finds the roles of their reactions, as far as they see these and nobody has taken the roles from them. */
export function giveRolesAgain(service: Service, { id: orgId }: OrgRecord, userId: string): void {
  const { reactionsOf } = conversationTables(service);
  for (const { id: target, channelId, roles } of reactionRoleTable(service).listBy("orgId", orgId)) {
    const kinds = reactionsOf.list({ target, reactedBy: userId }).map(({ kind }) => kind);
    // Whoever didn't react is skipped before access is checked. unlessRefused turns a refusal into
    // a skipped message, so that a channel they can't see doesn't stop the others.
    if (kinds.length === 0 || !unlessRefused(() => visibleConversation(service, channelId, userId))) continue;
    for (const chosen of roles) {
      // A role that was taken by hand stays away although the reaction still stands.
      const isMeant = kinds.includes(reactionKind(chosen.emoji)) && !wasTaken(service, chosen.roleId, userId);
      if (isMeant) changeRole(service, orgId, chosen, userId, true);
    }
  }
}

export function forgetRolesOf(service: Service, { id }: MessageRecord): void {
  reactionRoleTable(service).remove(id);
}

/**
 * Brings a member to the wanted state, and does nothing if they are there already, so repeated
 * reactions announce nothing.
 */
function changeRole(
  service: Service,
  orgId: string,
  chosen: ReactionRole,
  userId: string,
  isGiven: boolean,
): void {
  const { orgs, roles, members } = orgTables(service);
  const org = orgs.get(orgId);
  const member = members.get(orgMemberId(orgId, userId));
  // Only giving asks whether the role is still givable. Taking needs just its existence, so a role
  // that has gained powers since can still be lost by taking the reaction off.
  const role = isGiven ? givable(service, orgId, chosen) : roles.get(chosen.roleId);
  if (!org || !role || !member || member.roleIds.includes(role.id) === isGiven) return;
  try {
    (isGiven ? giveRole : takeRole)(service, org, role, userId);
    // Comes after the change, so a refused one isn't announced.
    announceOrg(service, orgId);
  } catch (error) {
    // Guests can't have roles, and members only so many: their reaction stands all the same.
    if (!(error instanceof ApiFailure)) throw error;
  }
}

export function forgetReactionRoles(service: Service, channelId: string): void {
  // Only the link to the messages goes; roles already given stay with their members.
  reactionRoleTable(service).removeWhere((known) => known.channelId === channelId);
}
