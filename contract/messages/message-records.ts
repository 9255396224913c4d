/** Messages as the service stores and delivers them. What a payload means is read elsewhere. */
import * as v from "valibot";
import { anyObject, integer, lenient, orNull, record, text } from "../reading/record";

const messageClass = v.picklist(["message", "control"]);

export const ServerMessage = record({
  id: v.string(),
  conversationId: v.string(),
  senderUserId: v.string(),
  senderDeviceId: v.nullable(v.string()),
  cls: messageClass,
  payload: anyObject,
  /** The sender's clock; `serverTs` is the server's. */
  sentAt: v.number(),
  serverTs: v.number(),
  mentionAll: v.boolean(),
  importedBy: orNull(v.string()),
  /** The people whose devices have an own message, as far as the service tells. */
  deliveredTo: v.optional(v.array(v.string())),
});
export type ServerMessage = v.InferOutput<typeof ServerMessage>;

export const MessagePage = record({
  messages: v.array(ServerMessage),
  /** Later changes to the messages of this page. */
  changes: v.array(ServerMessage),
  more: v.boolean(),
  nextCursor: v.nullish(record({ serverTs: v.pipe(integer, v.minValue(1)), id: v.string() })),
});
export type MessagePage = v.InferOutput<typeof MessagePage>;

/**
 * One item of this device's delivery queue: an encrypted "envelope", a delivery "receipt" (`status`, `at`) or a
 * plain "message" (`event`).
 */
export const QueueItem = record({
  /** The number by which the item is acknowledged. */
  id: integer,
  kind: v.picklist(["envelope", "receipt", "message"]),
  conversationId: v.string(),
  messageId: v.string(),
  senderUserId: v.string(),
  senderDeviceId: v.string(),
  createdAt: v.number(),
  expiresAt: v.number(),
  payload: record({
    cls: v.optional(messageClass),
    sentAt: v.optional(v.number()),
    serverTs: v.optional(v.number()),
    nonce: v.optional(v.string()),
    ciphertext: v.optional(v.string()),
    signature: v.optional(v.string()),
    enc: v.optional(v.string()),
    wrappedKey: v.optional(v.string()),
    mentionAll: v.optional(v.boolean()),
    status: v.optional(v.string()),
    at: v.optional(v.number()),
    event: v.optional(ServerMessage),
  }),
});
export type QueueItem = v.InferOutput<typeof QueueItem>;

const identifier = v.pipe(text(128), v.minLength(1));

/** What is still needed of an item that `QueueItem` refuses, to show a placeholder in its place. */
export const QueueItemHeader = record({
  id: integer,
  kind: v.string(),
  conversationId: identifier,
  messageId: identifier,
  senderUserId: identifier,
  senderDeviceId: lenient(text(128), ""),
  createdAt: lenient(v.number(), () => Date.now()),
  expiresAt: lenient(v.number(), 0),
});
export type QueueItemHeader = v.InferOutput<typeof QueueItemHeader>;

export const HistoryBackupPage = record({
  items: v.array(
    record({
      /** Keyed tags stand for the item and its conversation, so that the server learns neither. */
      tag: v.string(),
      conv: v.string(),
      seq: v.number(),
      ts: v.number(),
      /** The encrypted item in base64. */
      body: v.nullable(v.string()),
    }),
  ),
  /** The position to ask for next. */
  next: v.number(),
  more: v.boolean(),
});
export type HistoryBackupPage = v.InferOutput<typeof HistoryBackupPage>;
