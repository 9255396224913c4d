/** Looking after a group: its name, its picture and its people. */
import { GROUP_LIMITS } from "../../contract/conversations/group-limits";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { hasAnswered } from "../people/contacts";
import { allowsGroups } from "../people/messaging-privacy";
import { checkMayPair, checkMayReachAlone } from "../people/one-to-one";
import { mayReach } from "../people/reach";
import { answerPicture, keepPicture, nextRevision, removePicture } from "../pictures";
import { memberAccess, memberId, visibleConversation } from "../rights/access";
import { checkMayBegin } from "../rights/holds";
import type { ConversationRecord, MemberRecord } from "../rights/records";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announceConversation } from "./announce";
import { leaveGroup, letIn } from "./membership";
import { closedUpTo } from "./messages/seen-messages";
import { conversationTables } from "./tables";

const LARGEST_PHOTO = 512 * 1024;

export function groupPhotoRoutes(service: Service): Routes {
  // Both ways of changing the picture run through here. The change works on the stored picture and
  // gives the new photoRev, null for none, and it runs together with the update of the record, so
  // that the two can't drift apart. Others hear of it only afterwards.
  const changePhoto = (call: Call, change: (group: ConversationRecord) => number | null) => {
    const { user } = signedInUser(service, call);
    const group = ledGroup(service, call.param("id"), user.id);
    const { conversations } = conversationTables(service);
    service.store.together(() => conversations.update(group.id, { photoRev: change(group) }));
    announceConversation(service, group.id);
    return { ok: true };
  };
  return {
    "GET /v1/conversations/:id/photo": (call) => {
      const { user } = signedInUser(service, call);
      // Seeing the conversation is enough to get its picture; only changing it takes somebody who
      // leads the group.
      const { conversation } = visibleConversation(service, call.param("id"), user.id);
      return answerPicture(service, conversation.id);
    },

    "PUT /v1/conversations/:id/photo": async (call) => {
      // The body is awaited before anything else, because the change itself runs inside
      // store.together and can't wait for it there.
      const bytes = await call.bytes(LARGEST_PHOTO);
      return changePhoto(call, ({ id, photoRev }) => {
        keepPicture(service, id, "face", bytes);
        return nextRevision(service, photoRev);
      });
    },

    "DELETE /v1/conversations/:id/photo": (call) =>
      changePhoto(call, ({ id }) => {
        removePicture(service, id);
        return null;
      }),
  };
}

function ledGroup(service: Service, id: string, userId: string): ConversationRecord {
  const { conversation, member } = memberAccess(service, id, userId);
  checkLeads(conversation, member);
  checkMayReachAlone(service, conversation, userId);
  return conversation;
}

/**
 * The type comes first, so that even an ADMIN of some other kind of conversation is refused.
 */
function checkLeads({ type }: ConversationRecord, { role }: MemberRecord): void {
  if (type !== "GROUP") throw new ApiFailure(403, "forbidden", "Only groups can be changed like that.");
  if (role === "ADMIN") return;
  throw new ApiFailure(403, "forbidden", "Only the people who manage this group can do that.");
}

export function renameGroup(
  service: Service,
  group: ConversationRecord,
  member: MemberRecord,
  name?: string,
): ConversationRecord {
  checkLeads(group, member);
  // Without a name nothing is written or announced, but somebody who doesn't lead the group has
  // been refused by then.
  if (name === undefined) return group;
  checkMayReachAlone(service, group, member.userId);
  const changes = { name, updatedAt: service.now() };
  const renamed = conversationTables(service).conversations.update(group.id, changes);
  announceConversation(service, group.id);
  return renamed;
}

export function addToGroup(
  service: Service,
  group: ConversationRecord,
  member: MemberRecord,
  userId: string,
): void {
  checkLeads(group, member);
  const { members, membersOf } = conversationTables(service);
  // Adding somebody who is in the group already is no failure and changes nothing, not even in a
  // full group.
  if (members.get(memberId(group.id, userId))) return;
  const count = membersOf.count({ conversationId: group.id });
  // The count is from before the addition. With 1, the adder is alone and the two would be a pair,
  // so the stricter question applies. It has to be handed over, as the default would take every
  // single addition for a pair.
  checkAddable(service, member.userId, [userId], count === 1);
  // With one place left the count is one below the limit and the person still gets in; at the
  // limit nobody does.
  if (count >= GROUP_LIMITS.members) {
    throw new ApiFailure(403, "group_full", `A group has up to ${GROUP_LIMITS.members} people.`);
  }
  // Nobody opens to others what is closed to themselves: they might be the same person.
  letIn(service, group, userId, { closedUpTo: closedUpTo(service, group, member) });
  announceConversation(service, group.id);
}

export function removeFromGroup(
  service: Service,
  group: ConversationRecord,
  member: MemberRecord,
  userId: string,
): void {
  // Leaving takes no role, so the type has to be checked here; for removing others, checkLeads
  // checks it too.
  if (userId !== member.userId) checkLeads(group, member);
  else if (group.type !== "GROUP") throw new ApiFailure(403, "forbidden", "You can only leave groups.");
  if (!conversationTables(service).members.get(memberId(group.id, userId))) return;
  // This also settles who leads the group next, or removes it with its last member, and makes the
  // announcements itself.
  leaveGroup(service, group.id, userId);
}

/** People decide who may put them into groups. Alone with somebody, they read each word as one that is written to them. */
export function checkAddable(
  service: Service,
  adderId: string,
  userIds: readonly string[],
  isPair = userIds.length === 1,
): void {
  // Missing people are reported before anybody's settings are asked, so the checks below only deal
  // with users who exist.
  if (userIds.some((id) => !service.users.get(id))) {
    throw new ApiFailure(404, "not_found", "One of these people isn't here any more.");
  }
  // Everybody who refuses is gathered before failing, so that the answer can name them all at
  // once.
  const refusing = userIds.filter(
    (id) => !allowsGroups(service, id, adderId) || !mayReach(service, adderId, id),
  );
  if (refusing.length > 0) {
    const message = "Somebody here doesn't let you add them to group chats.";
    throw new ApiFailure(403, "group_add_not_allowed", message, { userIds: refusing });
  }
  for (const id of userIds) {
    // In a larger group, only people who haven't answered the adder yet count as a new beginning.
    if (isPair) checkMayPair(service, adderId, id);
    else if (!hasAnswered(service, id, adderId)) checkMayBegin(service, adderId, id);
  }
}
