/**
 * Keeps each user's sealed message history. The service learns neither what an item says nor which message it is: it
 * only sees that the same tag comes again, and that the item takes the place of the older one.
 */
import * as v from "valibot";
import { HISTORY_LIMITS } from "../../contract/messages/history-limits";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { type HistoryItemRecord, historyTables } from "./history-records";

/**
 * Takes the place of the 256 KiB that `call.json` allows otherwise.
 */
const LONGEST_REQUEST = 5 * 1024 * 1024;
/**
 * Compared with the decoded sizes of all of a user's items, not with the length of their base64.
 */
const LARGEST_HISTORY = 1024 * 1024 * 1024;

/**
 * Both the default and the ceiling of `limit`: a request for 9000 gets 500 at most.
 */
const MOST_LISTED = 500;
/** A page ends early when its items are large. */
const LARGEST_PAGE = 4 * 1024 * 1024;

const tag = v.pipe(v.string(), v.regex(/^[\w-]{43}=?$/));
/**
 * Four signs of base64 stand for three bytes, so twice the byte limit is only a rough bound that
 * keeps out what is far too long. The route checks the exact sizes afterwards.
 */
const uploadBody = v.object({
  items: v.pipe(
    v.array(
      v.object({
        tag,
        conv: tag,
        ts: v.pipe(v.number(), v.finite()),
        body: v.pipe(v.string(), v.maxLength(2 * HISTORY_LIMITS.itemBytes), v.base64()),
      }),
    ),
    v.minLength(1),
    v.maxLength(HISTORY_LIMITS.items),
  ),
});
type Upload = v.InferOutput<typeof uploadBody>["items"];

export function historyRoutes(service: Service): Routes {
  return {
    "GET /v1/history/items": (call) => {
      const { user } = signedInUser(service, call);
      const query = call.url.searchParams;
      return readPage(service, user.id, numberOf(query, "after", 0), numberOf(query, "limit", MOST_LISTED));
    },

    "PUT /v1/history/items": async (call) => {
      const { items } = await call.json(uploadBody, LONGEST_REQUEST);
      const { user } = signedInUser(service, call);
      const sizes = items.map(({ body }) => sizeOf(body));
      const size = sizes.reduce((sum, each) => sum + each, 0);
      // The body has at least one item, so `Math.max` never runs on an empty list. A single item
      // that is too large refuses the whole upload.
      if (Math.max(...sizes) > HISTORY_LIMITS.itemBytes || size > HISTORY_LIMITS.uploadBytes) {
        throw new ApiFailure(413, "too_large", "That is too much for one upload.");
      }
      // Nothing in `keepItems` waits, so no other upload can read the same last number between its
      // reading and its writing.
      return service.store.together(() => keepItems(service, user.id, items));
    },
  };
}

function numberOf(query: URLSearchParams, name: string, otherwise: number): number {
  // A missing parameter becomes 0 and a word becomes NaN. Neither is above 0, so both give the
  // default, as do negative numbers and 0.5, while 2.7 counts as 2.
  const value = Math.trunc(Number(query.get(name)));
  return value > 0 ? value : otherwise;
}

function readPage(service: Service, userId: string, after: number, most: number) {
  const limit = Math.min(MOST_LISTED, most);
  // One more than the page may hold is asked for, which tells without a second query whether
  // anything follows.
  const found = historyTables(service).itemsOf.list({ userId }, { after: { seq: after }, limit: limit + 1 });
  const shown: HistoryItemRecord[] = [];
  let size = 0;
  for (const item of found.slice(0, limit)) {
    size += item.body.length;
    // The first item is shown whatever its size. Otherwise a page could stay empty with `next`
    // unchanged, and the device would ask for the same one forever.
    if (shown.length > 0 && size > LARGEST_PAGE) break;
    shown.push(item);
  }
  // `next` is the last number shown, or the given `after` when nothing was found. With a limit of
  // 2 and three found, two are shown and `more` is true, as it also is when the size ended the
  // page.
  return {
    items: shown.map(({ tag, conv, seq, ts, body }) => ({ tag, conv, seq, ts, body })),
    next: shown.at(-1)?.seq ?? after,
    more: shown.length < found.length,
  };
}

/** The numbers of one upload follow each other, by which a device sees whether another one was in between. */
function keepItems(service: Service, userId: string, uploaded: Upload) {
  const { items, owners } = historyTables(service);
  // Numbers start at 1 for a user without a record. After `forgetSealedHistory` the record is
  // still there, so they go on from the last one.
  let { lastSeq: seq, bytes } = owners.get(userId) ?? { lastSeq: 0, bytes: 0 };
  for (const item of uploaded) {
    const id = `${userId}:${item.tag}`;
    // A replaced item gives its room back: 100 bytes in place of 40 add 60.
    bytes += sizeOf(item.body) - sizeOf(items.get(id)?.body ?? "");
    seq += 1;
    items.put({ ...item, id, userId, seq });
  }
  // Checked only after the whole upload is summed up, so an item that grows may come before one
  // that shrinks.
  if (bytes > LARGEST_HISTORY) {
    throw new ApiFailure(403, "history_full", "There is no room left for your message history.");
  }
  owners.put({ id: userId, lastSeq: seq, bytes });
  return { seq, items: uploaded.length, bytes };
}

/**
 * Counts the bytes that the base64 stands for without decoding it: "QUJD" gives 3, and "QQ=="
 * gives 1.
 */
function sizeOf(base64: string): number {
  return Buffer.byteLength(base64, "base64");
}
