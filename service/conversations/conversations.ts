/** Finding and opening conversations. */
import * as v from "valibot";
import { GROUP_LIMITS } from "../../contract/conversations/group-limits";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { answerList } from "../long-answer";
import { visibleName } from "../names";
import { describeDevices } from "../people/devices";
import { requestFor } from "../people/messaging-privacy";
import { checkMayAsk } from "../people/one-to-one";
import { sightsOf } from "../people/sight";
import { idOfRequest, requestId } from "../request-ids";
import { memberIdsOf, membersIn, visibleConversation } from "../rights/access";
import { directId } from "../rights/direct";
import { dismissGuests } from "../rights/guests";
import type { BaseRole, ConversationRecord } from "../rights/records";
import { orgTables } from "../rights/tables";
import { checkAccountStanding } from "../rights/warnings";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announceConversation, announceTo } from "./announce";
import { ConversationView, describeFor } from "./describe";
import { isShownTo } from "./first-message";
import { checkAddable } from "./groups";
import { openConversation, showDirect } from "./membership";
import { conversationTables } from "./tables";

/**
 * The group route and openDirect both count against the key `open <user id>`, so the two kinds
 * share one budget: 40 new groups and 20 new direct conversations within a minute use up all
 * sixty.
 */
const OPENINGS = { times: 60, withinMs: 60_000 };

/**
 * The caller isn't part of memberIds and is added as ADMIN later, hence one less than the most a
 * group may hold. Duplicates and the caller's own id still count towards these bounds, because
 * they are only taken out in the route.
 */
const groupBody = v.object({
  name: v.pipe(visibleName, v.maxLength(GROUP_LIMITS.name)),
  memberIds: v.pipe(v.array(v.string()), v.minLength(1), v.maxLength(GROUP_LIMITS.members - 1)),
  requestId: v.optional(requestId),
});

export function conversationRoutes(service: Service): Routes {
  return {
    "GET /v1/conversations": (call) =>
      answerList(service, call, "conversations", function* (userId) {
        const { placesOf, members, conversations } = conversationTables(service);
        // Comes before the places are read, so that the list already reflects whatever this
        // changes.
        dismissGuests(service);
        // One view serves the whole list, so people who turn up in several conversations are
        // described once.
        const view = new ConversationView(service, userId, sightsOf(service, userId));
        for (const id of placesOf.ids({ userId })) {
          const member = members.get(id);
          const conversation =
            !member || member.isHidden ? undefined : conversations.get(member.conversationId);
          // Each id yields something: a description, or null if the membership is missing or
          // hidden or the view doesn't show the conversation.
          const isShown = conversation && view.shows(conversation, member);
          yield isShown ? view.describe(conversation, member) : null;
        }
      }),

    "GET /v1/conversations/:id": (call) => {
      const { user } = signedInUser(service, call);
      const { conversation } = visibleConversation(service, call.param("id"), user.id);
      return { conversation: describeFor(service, conversation, user.id) };
    },

    "GET /v1/conversations/:id/members": (call) =>
      answerList(service, call, "members", function* (userId) {
        const { conversation } = visibleConversation(service, call.param("id"), userId);
        const view = new ConversationView(service, userId, sightsOf(service, userId));
        // Looked up once ahead of the loop; the function that comes back only reads a map.
        const orgRoleOf = orgRolesIn(service, conversation);
        for (const member of membersIn(service, conversation.id)) {
          const person = view.person(member);
          yield person && { orgRole: orgRoleOf(member.userId), ...person };
        }
      }),

    "GET /v1/conversations/:id/devices": (call) =>
      answerList(service, call, "users", function* (userId) {
        const { conversation } = visibleConversation(service, call.param("id"), userId);
        for (const id of memberIdsOf(service, conversation.id)) yield describeDevices(service, id);
      }),

    "POST /v1/conversations/dm": async (call) => {
      const { userId } = await call.json(v.object({ userId: v.string() }));
      const { user } = signedInUser(service, call);
      if (userId === user.id) throw new ApiFailure(400, "invalid_request", "You can't write to yourself.");
      // openDirect calls showDirect before checks that can throw, and may then both create and
      // update the record. That's why the whole of it runs inside one `together`.
      const direct = service.store.together(() => openDirect(service, user.id, userId));
      return { conversation: describeFor(service, direct, user.id) };
    },

    "POST /v1/conversations/group": async (call) => {
      const { name, memberIds, requestId } = await call.json(groupBody);
      const { user } = signedInUser(service, call);
      // The same person with the same requestId gets the same id again, which is how a repeated
      // attempt finds the group that the first one made.
      const id = idOfRequest("grp", user.id, requestId);
      // The answer to the first attempt may have been lost.
      if (conversationTables(service).conversations.get(id)) {
        // A repeat returns before the checks, the limit and the announcement. It uses up no
        // attempt, and its name and memberIds are ignored in favour of the group as it stands.
        const { conversation } = visibleConversation(service, id, user.id);
        return { conversation: describeFor(service, conversation, user.id) };
      }
      checkAccountStanding(service, user.id, "very_limited");
      // The caller is put in as ADMIN below and mustn't appear a second time as MEMBER. If "a"
      // sends ["b", "b", "a"], only ["b"] is left.
      const others = [...new Set(memberIds)].filter((id) => id !== user.id);
      checkAddable(service, user.id, others);
      // Comes after the checks, so that a request they refuse by throwing doesn't use up an
      // attempt.
      service.limits.attempt(`open ${user.id}`, OPENINGS);
      const members = others.map((userId) => ({ userId, role: "MEMBER" as const }));
      const group = openConversation(service, { id, type: "GROUP", name }, [
        { userId: user.id, role: "ADMIN", wayIn: "joined" },
        ...members,
      ]);
      announceConversation(service, group.id);
      return { conversation: describeFor(service, group, user.id) };
    },
  };
}

/** Most people of a community are plain members, so only the others are looked up. */
function orgRolesIn(
  service: Service,
  { orgId }: ConversationRecord,
): (userId: string) => BaseRole | undefined {
  // Without a community there are no roles in it, so everyone's orgRole is undefined.
  if (orgId === null) return () => undefined;
  const { membersOf } = orgTables(service);
  const others = (["OWNER", "ADMIN", "GUEST"] as const).flatMap((role) => membersOf.list({ orgId, role }));
  const roles = new Map(others.map(({ userId, role }) => [userId, role]));
  // Anybody missing from the map counts as a plain member, even somebody who isn't in the
  // community at all. Ask only about people already known to belong to the conversation.
  return (userId) => roles.get(userId) ?? "MEMBER";
}

/**
 * Opens a direct conversation for one side, or gives back the one that this side already sees.
 * Both sides share one record, and openedBy collects who has asked for it.
 */
function openDirect(service: Service, userId: string, otherId: string): ConversationRecord {
  const other = service.users.get(otherId);
  if (!other) throw new ApiFailure(404, "not_found", "That person isn't here any more.");
  const id = directId(userId, otherId);
  const { conversations } = conversationTables(service);
  // Stands before the early return, so that asking again for a known conversation goes through it
  // too.
  showDirect(service, userId, otherId);
  const known = conversations.get(id);
  // A conversation the caller already sees costs no attempt and needs no permission. One that
  // exists but isn't shown to them goes on through the same checks as a new one.
  if (known && isShownTo(known, userId)) return known;
  checkMayAsk(service, userId, otherId);
  service.limits.attempt(`open ${userId}`, OPENINGS);
  const members = [userId, otherId].map((id) => ({ userId: id, role: "MEMBER" as const }));
  // If A asks first, the record is created with an empty openedBy, which becomes [A] below. If B
  // asks before it is shown to them, `known` is that record, nothing is created, and openedBy
  // becomes [A, B].
  const opened = known ?? openConversation(service, { id, type: "DM", name: null, openedBy: [] }, members);
  const openedBy = [...(opened.openedBy ?? []), userId];
  // Whoever else asks for it before the first word takes the stricter of both.
  const request = opened.request ?? requestFor(service, opened, userId);
  const changed = conversations.update(id, { openedBy, request });
  // Only the person who asked is told; the other hears nothing of it from here.
  announceTo(service, id, [userId]);
  return changed;
}
