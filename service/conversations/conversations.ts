/** Opening conversations, and what each member sees of them. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { describePerson } from "../people";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { memberId, memberIdsOf, membershipOf, seenConversation } from "./access";
import type { ConversationRecord, MemberRecord } from "./records";
import { conversationTables } from "./tables";

const MOST_GROUP_MEMBERS = 50;

const groupBody = v.object({
  name: v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(60)),
  memberIds: v.pipe(v.array(v.string()), v.minLength(1), v.maxLength(MOST_GROUP_MEMBERS - 1)),
});

export function conversationRoutes(service: Service): Routes {
  const tables = conversationTables(service);
  return {
    "GET /v1/orgs": (call) => {
      signedInUser(service, call);
      return { orgs: [] };
    },

    "GET /v1/conversations": (call) => {
      const { user } = signedInUser(service, call);
      const conversations = tables.placesOf
        .list({ userId: user.id })
        .flatMap((member) => describeConversation(service, member.conversationId, user.id) ?? []);
      return { conversations };
    },

    "GET /v1/conversations/:id": (call) => {
      const { user } = signedInUser(service, call);
      const { conversation } = seenConversation(service, call.param("id"), user.id);
      return { conversation: describeConversation(service, conversation.id, user.id) };
    },

    "GET /v1/conversations/:id/members": (call) => {
      const { user } = signedInUser(service, call);
      const { conversation } = seenConversation(service, call.param("id"), user.id);
      return { members: describeMembers(service, conversation.id) };
    },

    "POST /v1/conversations/dm": async (call) => {
      const { userId } = await call.json(v.object({ userId: v.string() }));
      const { user } = signedInUser(service, call);
      if (!service.users.get(userId))
        throw new ApiFailure(404, "not_found", "That person isn't here any more.");
      if (userId === user.id) throw new ApiFailure(400, "invalid_request", "You can't write to yourself.");
      // One for each pair, whoever writes first.
      const id = `dm_${[user.id, userId].sort().join("_")}`;
      if (!tables.conversations.get(id)) open(service, { id, type: "DM", name: null }, [user.id, userId]);
      return { conversation: describeConversation(service, id, user.id) };
    },

    "POST /v1/conversations/group": async (call) => {
      const { name, memberIds } = await call.json(groupBody);
      const { user } = signedInUser(service, call);
      const others = [...new Set(memberIds)].filter((id) => id !== user.id);
      if (others.some((id) => !service.users.get(id))) {
        throw new ApiFailure(404, "not_found", "One of these people isn't here any more.");
      }
      const id = newId("grp");
      open(service, { id, type: "GROUP", name }, [user.id, ...others]);
      return { conversation: describeConversation(service, id, user.id) };
    },
  };
}

/** The first member leads it. */
function open(
  service: Service,
  { id, type, name }: Pick<ConversationRecord, "id" | "type" | "name">,
  userIds: readonly string[],
): void {
  const tables = conversationTables(service);
  const now = service.now();
  service.store.together(() => {
    tables.conversations.put({
      id,
      type,
      name,
      topic: null,
      archived: false,
      createdAt: now,
      updatedAt: now,
    });
    for (const [index, userId] of userIds.entries()) {
      const role = index === 0 && type === "GROUP" ? "ADMIN" : "MEMBER";
      tables.members.put({
        id: memberId(id, userId),
        conversationId: id,
        userId,
        role,
        joinedAt: now,
        readUpTo: 0,
      });
    }
  });
  announceConversation(service, id);
}

export function announceConversation(service: Service, conversationId: string): void {
  const frame = { t: "conv.updated", conversationId };
  service.realtime.sendToUsers(memberIdsOf(service, conversationId), frame);
}

/** Null for who isn't in it. */
export function describeConversation(service: Service, id: string, userId: string) {
  const conversation = conversationTables(service).conversations.get(id);
  const member = conversation && membershipOf(service, id, userId);
  if (!member) return null;
  const members = describeMembers(service, id);
  return {
    ...conversation,
    orgId: null,
    memberCount: members.length,
    members,
    joined: true,
    myRole: member.role,
    canPost: !conversation.archived,
    canAttach: !conversation.archived,
    canManage: conversation.type === "GROUP" && member.role === "ADMIN",
    canMentionAll: conversation.type === "GROUP",
  };
}

function describeMembers(service: Service, conversationId: string) {
  const describe = ({ userId, role }: MemberRecord) => {
    const user = service.users.get(userId);
    return user ? [{ ...describePerson(service, user), role }] : [];
  };
  return conversationTables(service).membersOf.list({ conversationId }).flatMap(describe);
}
