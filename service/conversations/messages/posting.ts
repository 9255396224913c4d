/** Taking what people send: messages, changes to them, and what they tell each other in passing. */
import * as v from "valibot";
import { GROUP_LIMITS } from "../../../contract/conversations/group-limits";
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { DAY_MS } from "../../../contract/time/durations";
import type { SessionRecord, UserRecord } from "../../accounts/records";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import { takePart } from "../../people/contacts";
import { type Access, memberAccess } from "../../rights/access";
import type { ConversationRecord } from "../../rights/records";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { announceTo } from "../announce";
import { type Audience, audienceInPassing, audienceOf } from "../audience";
import { accessAfterMessage, isShownTo } from "../first-message";
import { slowFlood } from "../floods";
import { queueUp } from "../queue";
import type { EventRecord, MessageRecord } from "../records";
import { type ConversationTables, conversationTables, nextTime } from "../tables";
import { calledByRole } from "./called-roles";
import { applyChange, note } from "./changes";
import { keepControl, keepMessage } from "./keep-message";
import { checkControl, checkMessage, mayMentionAll } from "./may-post";
import { readPayload } from "./payloads";
import { concernsAll } from "./seen-messages";

/** A reader marks many messages as read, and nobody writes so many. */
const FLOOD = {
  message: { times: 120, withinMs: 60_000 },
  control: { times: 600, withinMs: 60_000 },
};
const LONGEST_REQUEST = 1024 * 1024;

const messageId = v.pipe(v.string(), v.regex(/^[A-Za-z0-9_-]{8,64}$/));

const postBody = v.object({
  conversationId: v.string(),
  messageId,
  cls: v.picklist(["message", "control"]),
  sentAt: v.pipe(v.number(), v.finite()),
  payload: v.looseObject({}),
  mentionAll: v.optional(v.boolean(), false),
  audience: v.optional(v.literal("self")),
});
type Post = v.InferOutput<typeof postBody>;

export function postingRoutes(service: Service): Routes {
  return {
    "POST /v2/messages": async (call) => {
      const post = await call.json(postBody, LONGEST_REQUEST);
      const { user, session } = signedInUser(service, call);
      const known = knownAnswer(conversationTables(service), post, user);
      return known ?? take(service, post, user, session);
    },
  };
}

/** The answer to the first attempt may have been lost. */
function knownAnswer({ messages, controls }: ConversationTables, post: Post, { id }: UserRecord) {
  const known = messages.get(post.messageId) ?? controls.get(post.messageId);
  if (!known) return null;
  if (known.senderUserId !== id || known.conversationId !== post.conversationId) {
    throw new ApiFailure(409, "message_exists", "That message exists already.");
  }
  return { messageId: known.id, serverTs: known.serverTs, duplicate: true };
}

function take(service: Service, post: Post, user: UserRecord, { deviceId }: SessionRecord) {
  const before = memberAccess(service, post.conversationId, user.id);
  service.limits.attempt(`${post.cls} ${user.id}`, FLOOD[post.cls]);
  const payload = withinTime(service, post.conversationId, readPayload(post.cls, post.payload));
  const access = accessAfterMessage(service, before, payload);
  if (post.cls === "message") checkMessage(service, access, payload);
  const target = post.cls === "control" ? checkControl(service, access, payload) : undefined;
  const audience = audienceFor(service, access, post, payload, target);
  const now = service.now();
  const event: EventRecord = {
    id: post.messageId,
    conversationId: post.conversationId,
    senderUserId: user.id,
    senderDeviceId: deviceId,
    cls: post.cls,
    payload,
    sentAt: Math.min(now, Math.max(now - DAY_MS, post.sentAt)),
    serverTs: 0,
    mentionAll: post.cls === "message" && post.mentionAll && mayMentionAll(access),
    calledByRole:
      payload.type === "edit"
        ? target?.calledByRole
        : calledByRole(service, access.conversation, { senderUserId: user.id, payload }),
    importedBy: null,
    onlyFor: audience.onlyFor,
  };
  const isBegun = access !== before;
  const { serverTs, tellOthers } = service.store.together(() => {
    if (isBegun) begin(service, before.conversation, access.conversation, audience);
    const timed = { ...event, serverTs: nextTime(service, event.conversationId) };
    if (post.cls === "message")
      keepMessage(service, { ...timed, cls: "message", deleted: false, deliveredTo: [] });
    else keepControl(service, timed);
    if (target) applyChange(service, timed, target);
    // Whoever has seen a thread hasn't read what was said beside it.
    if (payload.type === "read" && !payload.threadRoot) noteRead(service, access, timed);
    if (post.cls === "message") countRequest(service, access);
    if (post.cls === "message" && event.onlyFor === null) takePart(service, access.member);
    for (const area of service.areas) area.goAlong?.(service, timed);
    return { serverTs: timed.serverTs, tellOthers: queueUp(service, timed, audience.userIds) };
  });
  service.store.afterwards(tellOthers);
  if (post.cls === "message") service.store.afterwards(() => slowFlood(service, access.conversation));
  if (isBegun) announceTo(service, event.conversationId, audience.userIds);
  if (post.cls === "message" && access.conversation.request) {
    announceTo(service, access.conversation.id, [user.id]);
  }
  return { messageId: event.id, serverTs };
}

function audienceFor(
  service: Service,
  { conversation, member }: Access,
  post: Post,
  payload: MessagePayload,
  target: MessageRecord | undefined,
): Audience {
  const { userId } = member;
  const alone = { onlyFor: userId, userIds: [userId] };
  if (post.audience === "self" && payload.type !== "read") {
    throw new ApiFailure(400, "invalid_request", "Only read marks can stay among your devices.");
  }
  const isRead = payload.type === "read";
  const isOwnMark = post.audience === "self" || payload.threadRoot !== undefined;
  if (isRead && (isOwnMark || !hasReaders(service, conversation))) return alone;
  if (isRead) return audienceInPassing(service, conversation, userId);
  // What only one person sees stays so in all that is done to it.
  if (target?.onlyFor) return alone;
  const isForAll = target?.senderUserId !== userId && concernsAll(payload);
  return audienceOf(service, conversation, { senderUserId: userId }, isForAll);
}

function hasReaders(service: Service, { id, type, request }: Access["conversation"]): boolean {
  if (type === "CHANNEL" || request) return false;
  return conversationTables(service).membersOf.count({ conversationId: id }) <= GROUP_LIMITS.withReceipts;
}

/**
 * Whoever claims to have read the future would have read everything that is still to be written. And a poll that was over
 * when somebody forwarded it starts afresh.
 */
function withinTime(service: Service, conversationId: string, payload: MessagePayload): MessagePayload {
  const { poll } = payload;
  if (poll?.endsAt && poll.endsAt <= service.now()) {
    return { ...payload, poll: { ...poll, endsAt: undefined } };
  }
  if (payload.upTo === undefined) return payload;
  const lastTs = conversationTables(service).clocks.get(conversationId)?.lastTs ?? 0;
  return { ...payload, upTo: Math.min(payload.upTo, lastTs) };
}

function noteRead(service: Service, { conversation, member }: Access, event: EventRecord): void {
  const { upTo = 0 } = event.payload;
  if (upTo <= member.readUpTo) return;
  conversationTables(service).members.update(member.id, { readUpTo: upTo });
  if (event.onlyFor === null) note(service, event, conversation.id, "read");
}

function begin(
  service: Service,
  before: ConversationRecord,
  after: ConversationRecord,
  { onlyFor }: Audience,
): void {
  const { conversations, members, membersOf } = conversationTables(service);
  conversations.put({ ...after, updatedAt: service.now() });
  if (onlyFor === null) return;
  // Whom nothing reaches, because they have blocked the sender, isn't to find an empty conversation.
  for (const { id, userId } of membersOf.list({ conversationId: after.id })) {
    if (!isShownTo(before, userId)) members.update(id, { isHidden: true });
  }
}

function countRequest(service: Service, { conversation, member }: Access): void {
  const { request } = conversation;
  if (request?.from !== member.userId) return;
  const counted = { ...request, sent: request.sent + 1 };
  conversationTables(service).conversations.update(conversation.id, { request: counted });
}
