/** The past of a conversation, page by page, with all that holds of its messages now. */
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { blockersOf } from "../../people/block-records";
import { comesFrom } from "../../people/reach";
import { memberAccess } from "../../rights/access";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import type { EventRecord, MessageRecord, ThreadRecord } from "../records";
import { conversationTables } from "../tables";
import { AnswerSize } from "./answer-size";
import { describeEvent, describeMessage, publicId } from "./describe-event";
import { shelfOf, shelfOfThread } from "./keep-message";
import { messageGone } from "./message-gone";
import { listSeen, type Place, seenMessage, seesChange, type Viewer, viewerOf } from "./seen-messages";

const PAGE = 60;
const LONGEST_PAGE = 100;
/** A message with more reactions than this shows the first of them. */
const MOST_CHANGES = 3000;

export function pageRoutes(service: Service): Routes {
  // Each route begins here, so the session and the membership are settled before anything is read.
  // The viewer that comes out carries whom they have blocked and since when they may read, and the
  // reads below depend on it.
  const open = (call: Call) => {
    const { user } = signedInUser(service, call);
    return viewerOf(service, memberAccess(service, call.param("id"), user.id));
  };
  return {
    "GET /v2/conversations/:id/messages": (call) => {
      const viewer = open(call);
      const query = call.url.searchParams;
      const around = query.get("around");
      // Undefined has two meanings here: nothing was asked for, or the message can't be seen. The
      // next two lines tell them apart, so asking for the main history has to be tested first.
      const middle = around === null ? undefined : seenMessage(service, viewer, around);
      if (around === null) return readMain(service, viewer, query);
      if (!middle) throw messageGone();
      return readAround(service, viewer, middle, limitOf(query));
    },

    "GET /v2/conversations/:id/message-collections": (call) => {
      const viewer = open(call);
      const query = call.url.searchParams;
      const kind = query.get("kind") ?? "main";
      switch (kind) {
        case "main":
          return {
            ...readMain(service, viewer, query),
            context: [],
            threads: [],
            historySince: viewer.since,
          };
        case "pins":
        case "media":
        case "files":
          return readShelf(service, viewer, query, shelfOf(viewer.conversationId, kind));
        case "thread":
          return readThread(service, viewer, query);
        case "threads":
          return readThreads(service, viewer, query);
        default:
          throw new ApiFailure(400, "invalid_request", "There is no such collection.");
      }
    },
  };
}

/**
 * A missing, unreadable, zero or negative limit gives the usual 60. 2.9 becomes 2, 0.5 becomes 0
 * and so 60, and 500 is cut to 100.
 */
function limitOf(query: URLSearchParams): number {
  const limit = Math.trunc(Number(query.get("limit")));
  return limit > 0 ? Math.min(LONGEST_PAGE, limit) : PAGE;
}

/** Where the page before ended. Without an id, nothing of that very moment comes again. */
function placeOf(query: URLSearchParams): Partial<Place> | undefined {
  // A missing `before` becomes 0 and gives undefined, which means starting at the newest.
  const serverTs = Number(query.get("before"));
  return serverTs > 0 ? { serverTs, id: query.get("beforeId") ?? "" } : undefined;
}

function readMain(service: Service, viewer: Viewer, query: URLSearchParams) {
  const { history } = conversationTables(service);
  const range = { before: placeOf(query), limit: limitOf(query), descending: true };
  const { conversationId } = viewer;
  // Asks for one more than the page holds. With a limit of 10, an eleventh record proves that
  // there is more, and is cut off before the page is described.
  const found = listSeen(viewer, { ...range, limit: range.limit + 1 }, (onlyFor, rest) =>
    history.list({ conversationId, onlyFor }, rest),
  );
  return describePage(service, viewer, found.slice(0, range.limit), found.length > range.limit);
}

/**
 * Up to half of the limit goes to later messages and one place to the middle, and earlier ones get
 * the rest. With a limit of 6 and only one later message, there is room for four earlier ones. One
 * more is read to see whether the past goes on, but it is never shown.
 */
function readAround(service: Service, viewer: Viewer, middle: MessageRecord, limit: number) {
  const { history } = conversationTables(service);
  const { conversationId } = viewer;
  const read = (range: { after?: Place; before?: Place; limit: number; descending?: boolean }) =>
    listSeen(viewer, range, (onlyFor, rest) => history.list({ conversationId, onlyFor }, rest));
  const later = read({ after: middle, limit: Math.floor(limit / 2) });
  const room = limit - 1 - later.length;
  const earlier = read({ before: middle, limit: room + 1, descending: true });
  // From the middle outwards, in case not all of it fits into the answer.
  const found = [middle];
  for (let distance = 0; distance < limit; distance++) {
    // The upper bound `room` keeps the extra earlier record out: with room for two, the slice at
    // distance 2 is empty.
    found.push(
      ...earlier.slice(distance, Math.min(room, distance + 1)),
      ...later.slice(distance, distance + 1),
    );
  }
  return describePage(service, viewer, found, earlier.length > room);
}

/**
 * Puts the messages together with what has changed about them, as far as the answer has space.
 * `isCut` tells that the caller already knows of older ones. The order of `found` decides what is
 * left out when space runs short.
 */
function describePage(service: Service, viewer: Viewer, found: readonly MessageRecord[], isCut: boolean) {
  const { changesOf } = conversationTables(service);
  const size = new AnswerSize();
  const messages: MessageRecord[] = [];
  const changes: EventRecord[] = [];
  for (const message of found) {
    const events = changesOf
      .list({ target: message.id }, { limit: MOST_CHANGES })
      .flatMap(({ event }) => (seesChange(viewer, event) ? [event] : []));
    // Stops at the first message that doesn't fit, with its changes, and doesn't try smaller ones
    // behind it. A gap would be lost to the client, since the next page starts at the oldest
    // message shown.
    if (!size.takes([message, events])) break;
    messages.push(message);
    changes.push(...events);
  }
  // Has to come before the oldest is taken, because a page around a message arrives from the
  // middle outwards.
  messages.sort(newestFirst);
  const oldest = messages.at(-1);
  // A page also goes on when space ran out before `found` did. An empty page has no oldest
  // message, and so neither `more` nor a cursor.
  const more = oldest !== undefined && (isCut || messages.length < found.length);
  if (oldest) changes.push(...readMarks(service, viewer, oldest));
  return {
    messages: messages.map((message) => describeMessage(message, viewer.userId)),
    changes: changes.sort((one, other) => one.serverTs - other.serverTs).map(describeEvent),
    more,
    nextCursor: more ? { serverTs: oldest.serverTs, id: oldest.id } : null,
  };
}

/**
 * Of two with the same time the greater id comes first. The order is then the same on each
 * request, and the cursor of time and id points to one place.
 */
function newestFirst(one: Place, other: Place): number {
  return other.serverTs - one.serverTs || (one.id < other.id ? 1 : -1);
}

/** How far the others have read, where that says something about these messages. */
function readMarks(
  service: Service,
  { conversationId, userId, blocked }: Viewer,
  oldest: MessageRecord,
): EventRecord[] {
  // Leaves out the viewer's own mark and those of people on either side of a block, whoever of the
  // two set it.
  const apart = new Set([userId, ...blocked, ...blockersOf(service, userId)]);
  return conversationTables(service)
    .changesOf.list({ target: conversationId, kind: "read" })
    .map(({ event }) => event)
    .filter(
      ({ senderUserId, payload }) => !apart.has(senderUserId) && (payload.upTo ?? 0) >= oldest.serverTs,
    );
}

function readShelf(service: Service, viewer: Viewer, query: URLSearchParams, shelf: string) {
  const { messages, onShelf } = conversationTables(service);
  const limit = limitOf(query);
  const range = { before: placeOf(query), limit: limit + 1, descending: true };
  // The shelf holds places and not the messages themselves. Whether there is more is judged by the
  // places, because one whose message is gone is dropped below and would make a full page look
  // like the last.
  const places = listSeen(viewer, range, (onlyFor, rest) => onShelf.list({ shelf, onlyFor }, rest));
  const found = places.slice(0, limit).flatMap(({ messageId }) => messages.get(messageId) ?? []);
  const page = describePage(service, viewer, found, places.length > limit);
  return { ...page, context: [] as object[], threads: [], historySince: viewer.since };
}

/**
 * The message that began the thread comes along on each page, outside the limit, and its own
 * changes go in front of those of the replies. The cursor stays that of the replies. If the viewer
 * can't see that message, the replies come without it.
 */
function readThread(service: Service, viewer: Viewer, query: URLSearchParams) {
  const rootId = query.get("root") ?? "";
  const root = seenMessage(service, viewer, rootId);
  const page = readShelf(service, viewer, query, shelfOfThread(viewer.conversationId, rootId));
  if (!root) return page;
  const { messages, changes } = describePage(service, viewer, [root], false);
  return { ...page, context: messages, changes: [...changes, ...page.changes] };
}

/** The threads answered last come first, and with them the messages that began them. */
function readThreads(service: Service, viewer: Viewer, query: URLSearchParams) {
  const { threadsOf } = conversationTables(service);
  const { conversationId } = viewer;
  const limit = limitOf(query);
  const range = { before: placeOf(query), limit: limit + 1, descending: true };
  const threads = listSeen(viewer, range, (onlyFor, rest) =>
    threadsOf.list({ conversationId, onlyFor }, rest),
  );
  const page = threads.slice(0, limit);
  // Drops threads that have nothing to show this viewer. The cursor below is therefore taken from
  // `page`: if ten of ten are dropped, the list is empty, but the client can still go on to older
  // ones.
  const shown = page.flatMap((thread) => countSeen(service, viewer, thread) ?? []);
  const roots = shown.flatMap(({ rootId }) => seenMessage(service, viewer, rootId) ?? []);
  // The messages are sorted by their own times, while `threads` keeps the order of the last
  // replies, so the two lists must be matched by id and not by position.
  const { messages, changes } = describePage(service, viewer, roots, false);
  const last = page.at(-1);
  const more = last !== undefined && threads.length > limit;
  return {
    messages,
    changes,
    more,
    nextCursor: more ? { serverTs: last.serverTs, id: last.id } : null,
    context: [],
    threads: shown,
    historySince: viewer.since,
  };
}

/** Null for a thread in which only people have replied whom the viewer has blocked. */
function countSeen(service: Service, { blocked, conversationId }: Viewer, thread: ThreadRecord) {
  const rootId = publicId(thread);
  const whole = { rootId, replyCount: thread.replyCount, lastReplyTs: thread.serverTs };
  // Without blocked people the stored count is right, and the replies needn't be read. Otherwise
  // they are counted one by one: of five replies with two from blocked people three are left, and
  // the time is that of the last of these three.
  if (blocked.size === 0) return whole;
  const place = { shelf: shelfOfThread(conversationId, rootId), onlyFor: thread.onlyFor };
  const replies = conversationTables(service).onShelf.list(place);
  const seen = replies.filter((reply) => !comesFrom(blocked, reply));
  const last = seen.at(-1);
  if (seen.length === replies.length) return whole;
  return last ? { rootId, replyCount: seen.length, lastReplyTs: last.serverTs } : null;
}
