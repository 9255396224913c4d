/** Taking messages and changes to them, and handing out the past. */
import * as v from "valibot";
import { MessagePayload } from "../../src/application/messages/message-payload";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { memberIdsOf, seenConversation } from "./access";
import { deliver } from "./queue";
import { type ConversationRecord, describeMessage, type MemberRecord, type MessageRecord } from "./records";
import { conversationTables } from "./tables";

/**
 * For each person, over all their conversations.
 */
const FLOOD = { times: 120, withinMs: 60_000 };
const LONGEST_REQUEST = 1024 * 1024;
/**
 * The summary counts no further than this, so a long absence doesn't mean reading a whole history.
 */
const MOST_UNREAD = 500;

const CONTROLS = new Set([
  "edit",
  "delete",
  "reaction",
  "pin",
  "vote",
  "poll_close",
  "read",
  "call_invite",
  "call_key_request",
]);

/**
 * The sender picks the message's id, which is how a repeated attempt is recognized. The payload is
 * only known to have a type here; checkPayload reads the rest.
 */
const postBody = v.object({
  conversationId: v.string(),
  messageId: v.pipe(v.string(), v.regex(/^[A-Za-z0-9_-]{8,64}$/)),
  cls: v.picklist(["message", "control"]),
  sentAt: v.number(),
  payload: v.looseObject({ type: v.string() }),
  mentionAll: v.optional(v.boolean(), false),
  audience: v.optional(v.literal("self")),
});
type Post = v.InferOutput<typeof postBody>;

export function messageRoutes(service: Service): Routes {
  const tables = conversationTables(service);
  return {
    "POST /v2/messages": async (call) => {
      const post = await call.json(postBody, LONGEST_REQUEST);
      const { user, session } = signedInUser(service, call);
      // Looked up before the limit and the delivery: a repetition gets the id and time of the
      // first attempt, costs nothing of the allowance and reaches nobody twice.
      const known = tables.messages.get(post.messageId);
      if (known) {
        // The answer to the first attempt was lost.
        if (known.senderUserId !== user.id || known.conversationId !== post.conversationId) {
          throw new ApiFailure(409, "message_exists", "That message exists already.");
        }
        return { messageId: known.id, serverTs: known.serverTs, duplicate: true };
      }
      const { conversation, member } = seenConversation(service, post.conversationId, user.id);
      // Counts before the payload is checked, so refused payloads use up the allowance too.
      service.limits.attempt(`messages ${user.id}`, FLOOD);
      const payload = checkPayload(service, post, conversation, member);
      // From here until the message is stored nothing is awaited. Otherwise another post could ask
      // for the next time meanwhile and get the same one.
      const message: MessageRecord = {
        id: post.messageId,
        conversationId: conversation.id,
        senderUserId: user.id,
        senderDeviceId: session.deviceId,
        cls: post.cls,
        payload,
        sentAt: post.sentAt,
        serverTs: nextTime(service, conversation.id),
        mentionAll: post.cls === "message" && post.mentionAll && conversation.type !== "DM",
        importedBy: null,
        target: payload.target ?? null,
        threadRoot: payload.threadRoot ?? null,
        isPrivate: post.audience === "self",
      };
      // The message that says what was read and the member's own mark are stored together, so the
      // summary agrees with the history.
      service.store.together(() => {
        tables.messages.put(message);
        if (payload.type === "read") noteRead(service, member, payload.upTo ?? 0);
      });
      // Delivered only once it is stored. What is meant for oneself still goes through the queue,
      // but to the sender alone.
      const userIds = message.isPrivate ? [user.id] : memberIdsOf(service, conversation.id);
      deliver(service, message, userIds);
      return { messageId: message.id, serverTs: message.serverTs };
    },

    "GET /v2/conversations/:id/messages": (call) => {
      const { user } = signedInUser(service, call);
      const { conversation } = seenConversation(service, call.param("id"), user.id);
      return readPage(service, conversation.id, call.url.searchParams);
    },

    "GET /v2/messages/summary": (call) => {
      const { user } = signedInUser(service, call);
      const conversations = tables.placesOf
        .list({ userId: user.id })
        .map((member) => summarize(service, member));
      return { conversations };
    },
  };
}

/** Only what people may say for themselves, and only about messages that are there. */
function checkPayload(
  service: Service,
  { cls, payload: raw, conversationId }: Post,
  conversation: ConversationRecord,
  { userId }: MemberRecord,
): MessagePayload {
  const read = v.safeParse(MessagePayload, raw);
  // A set knows only its own entries, so a type such as "constructor" isn't found by accident. As
  // a message, only text is taken.
  const isKnown = cls === "control" ? CONTROLS.has(raw.type) : raw.type === "text";
  if (!read.success || !isKnown) {
    throw new ApiFailure(400, "invalid_payload", "That message can't be read.");
  }
  const payload = read.output;
  if (payload.embeds || payload.buttons || payload.webhook || payload.giveaway) {
    throw new ApiFailure(403, "bots_only", "Only bots can send that.");
  }
  // What was said in an archived channel can still be marked as read.
  if (conversation.archived && payload.type !== "read") {
    throw new ApiFailure(403, "forbidden", "This channel is archived");
  }
  if (payload.target) checkChange(service, payload, conversationId, userId);
  return payload;
}

function checkChange(
  service: Service,
  payload: MessagePayload,
  conversationId: string,
  userId: string,
): void {
  const target = conversationTables(service).messages.get(payload.target ?? "");
  // A message of another conversation gets the same answer as one that doesn't exist, so ids can't
  // be tried out. Changes can't be changed themselves.
  if (target?.conversationId !== conversationId || target.cls !== "message") {
    throw new ApiFailure(404, "message_not_found", "That message is no longer available.");
  }
  const isOwn = target.senderUserId === userId;
  // Reactions, pins and votes may be about anybody's message; these three need one's own.
  if (!isOwn && ["edit", "delete", "poll_close"].includes(payload.type)) {
    throw new ApiFailure(403, "manage_messages_required", "Only moderators can do that here.");
  }
}

/** No two messages of a conversation share a time, and a clock that is set back changes no order. */
function nextTime(service: Service, conversationId: string): number {
  const { history } = conversationTables(service);
  const newest = (["message", "control"] as const).flatMap((cls) =>
    history.list({ conversationId, cls }, { limit: 1, descending: true }),
  );
  // With the clock at 1000, a newest message at 990 and a newest control at 1004, the next time is
  // 1005. In an empty conversation it is simply the clock's.
  return Math.max(service.now(), ...newest.map(({ serverTs }) => serverTs + 1));
}

function noteRead(service: Service, member: MemberRecord, upTo: number): void {
  const { members } = conversationTables(service);
  // The mark only moves forward, so a late notice from another device doesn't make read messages
  // unread again.
  if (upTo > member.readUpTo) members.update(member.id, { readUpTo: upTo });
}

/** The newest first, with all that has changed them since. */
function readPage(service: Service, conversationId: string, query: URLSearchParams) {
  const { history, messages } = conversationTables(service);
  // Missing, 0 or not a number gives 60; otherwise 500 becomes 100 and -5 becomes 1.
  const limit = Math.min(100, Math.max(1, Number(query.get("limit")) || 60));
  const inConversation = { conversationId, cls: "message" } as const;
  const around = query.get("around");
  const middle = around === null ? undefined : messages.get(around);
  const before = Number(query.get("before")) || null;

  let found: MessageRecord[];
  // Without this comparison, a message of another conversation would be handed out as the middle
  // of the page.
  if (middle?.conversationId === conversationId) {
    // Of 60, up to 30 are later, one is the middle and 29 are earlier. If only 10 are later, the
    // earlier ones fill up to 49. The later ones come oldest first, starting next to the middle,
    // and are turned round below.
    const later = history.list(inConversation, { after: middle, limit: Math.floor(limit / 2) });
    const earlier = history.list(inConversation, {
      before: middle,
      limit: limit - later.length - 1,
      descending: true,
    });
    found = [...later.reverse(), middle, ...earlier];
  } else {
    // The id settles the order between messages of the same time.
    const place = before === null ? undefined : { serverTs: before, id: query.get("beforeId") ?? "" };
    found = history.list(inConversation, { before: place, limit, descending: true });
  }
  return describePage(service, conversationId, found);
}

/**
 * Expects the newest first, since the last one found becomes the cursor. An empty page has no
 * cursor, and no more to come.
 */
export function describePage(service: Service, conversationId: string, found: readonly MessageRecord[]) {
  const { history, changesOf } = conversationTables(service);
  const oldest = found.at(-1);
  // Looks for a single older message, so a page that ends exactly with the first message doesn't
  // promise another.
  const more =
    oldest !== undefined &&
    history.list({ conversationId, cls: "message" }, { before: oldest, limit: 1, descending: true }).length >
      0;
  return {
    messages: found.map(describeMessage),
    changes: found.flatMap(({ id }) => changesOf.list({ target: id })).map(describeMessage),
    more,
    nextCursor: more ? { serverTs: oldest.serverTs, id: oldest.id } : null,
  };
}

function summarize(service: Service, { conversationId, userId, readUpTo }: MemberRecord) {
  const { history } = conversationTables(service);
  const inConversation = { conversationId, cls: "message" } as const;
  const [last] = history.list(inConversation, { limit: 1, descending: true });
  // If the last message is read already, the history isn't searched.
  const unread =
    last && last.serverTs > readUpTo
      ? history
          .list(inConversation, { after: { serverTs: readUpTo + 0.5 }, limit: MOST_UNREAD })
          .filter(({ senderUserId }) => senderUserId !== userId)
      : [];
  const isNamed = ({ payload, mentionAll }: MessageRecord) =>
    mentionAll || (payload.mentions ?? []).includes(userId);
  return {
    conversationId,
    last: last ? describeMessage(last) : null,
    readUpTo,
    unread: unread.length,
    mentions: unread.filter(isNamed).length,
  };
}
