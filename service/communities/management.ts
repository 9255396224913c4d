/** Changing groups and channels, and who is in them. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { describeFor } from "../conversations/describe";
import { addToGroup, removeFromGroup, renameGroup } from "../conversations/groups";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { type Access, visibleConversation } from "../rights/access";
import type { Routes } from "../router";
import type { Service } from "../service";
import { addToChannel, removeFromChannel } from "./channel-people";
import { changeChannel, channelChanges, deleteChannel } from "./channels";

/**
 * A conversation with `channel` set goes to the channel functions, which get the whole access
 * object; one without it is a group, whose functions get a proven member from `inIt`.
 */
export function managementRoutes(service: Service): Routes {
  // Signs the caller in before looking the conversation up, because what is visible depends on the
  // user's id. Handlers that read a body await it first, so nothing is awaited between this check
  // and the change that relies on it.
  const open = (call: Call) => {
    const { user } = signedInUser(service, call);
    return { ...visibleConversation(service, call.param("id"), user.id), user };
  };
  return {
    "PATCH /v1/conversations/:id": async (call) => {
      const changes = await call.json(channelChanges);
      const access = open(call);
      const { conversation, member, user } = access;
      // For a group just `name` is passed on; other fields of a valid body have no effect there.
      const changed = conversation.channel
        ? changeChannel(service, access, user.id, changes)
        : renameGroup(service, conversation, inIt(member), changes.name);
      return { conversation: describeFor(service, changed, user.id) };
    },

    "DELETE /v1/conversations/:id": async (call) => {
      const { confirmName } = await call.json(v.object({ confirmName: v.string() }));
      const access = open(call);
      // Groups stop here with 403, before the typed name is compared with anything.
      if (!access.conversation.channel)
        throw new ApiFailure(403, "forbidden", "Only channels can be deleted.");
      deleteChannel(service, access, access.user.id, confirmName);
      return { ok: true };
    },

    "PUT /v1/conversations/:id/members/:user": (call) => {
      const access = open(call);
      const { conversation, member, user } = access;
      // `access.member` may be missing for a channel, so `addToChannel` gets it unchecked; a group
      // demands membership first.
      if (conversation.channel) addToChannel(service, access, user.id, call.param("user"));
      else addToGroup(service, conversation, inIt(member), call.param("user"));
      return { ok: true };
    },

    "DELETE /v1/conversations/:id/members/:user": (call) => {
      const access = open(call);
      const { conversation, member, user } = access;
      if (conversation.channel) removeFromChannel(service, access, user.id, call.param("user"));
      else removeFromGroup(service, conversation, inIt(member), call.param("user"));
      return { ok: true };
    },
  };
}

/** Only channels are seen by people who aren't in them. */
function inIt(member: Access["member"] | undefined): Access["member"] {
  // Besides refusing, this narrows the type: after it the group functions can count on a member
  // record.
  if (!member) throw new ApiFailure(404, "not_found", "That conversation isn't available to you.");
  return member;
}
