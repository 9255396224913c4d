/**
 * Messages in the history backup, one flat record each, as every device of the account reads and writes them. A part
 * that can't be read costs only itself.
 */
import * as v from "valibot";
import { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { sanitizeFileName } from "../../../contract/messages/message-payload";
import { list, nullAsAbsent, orNull, record, text } from "../../../contract/reading/record";
import { type LocalMessage, MESSAGE_STATUSES } from "./local-message";
import { RichContent } from "./rich-content";

/** Stands among the mentioned ids for everybody. */
const EVERYONE = "@everyone";

const identifier = v.pipe(text(128), v.minLength(1));
const ids = list(text(128), 1000);

export const StoredMessage = record({
  id: identifier,
  conversationId: identifier,
  senderUserId: text(128),
  senderDeviceId: v.optional(text(128), ""),
  outgoing: v.boolean(),
  kind: v.string(),
  text: v.optional(text(100_000), ""),
  replyToId: orNull(v.string()),
  threadRootId: orNull(v.string()),
  mentionsJson: v.optional(v.string(), "[]"),
  attachmentsJson: v.optional(v.string(), "[]"),
  sentAt: v.number(),
  serverTs: orNull(v.number()),
  sortTs: v.number(),
  status: v.optional(v.string(), "RECEIVED"),
  editedAt: orNull(v.number()),
  deleted: v.optional(v.boolean(), false),
  pinned: v.optional(v.boolean(), false),
  reactionsJson: v.optional(v.string(), "{}"),
  readByJson: v.optional(v.string(), "[]"),
  deliveredToJson: v.optional(v.string(), "[]"),
  callJson: orNull(v.string()),
  richJson: orNull(v.string()),
  forwarded: v.optional(v.boolean(), false),
  sealed: v.optional(v.boolean(), false),
});
export type StoredMessage = v.InferOutput<typeof StoredMessage>;

export const HistoryItemDocument = record({
  v: v.optional(v.number(), 1),
  message: nullAsAbsent(StoredMessage),
  conversation: nullAsAbsent(record({ id: identifier, muted: v.optional(v.boolean(), false) })),
});
export type HistoryItemDocument = v.InferOutput<typeof HistoryItemDocument>;

const Call = record({ callId: identifier, video: v.boolean() });
const Reactions = v.record(text(64), ids);

/** What the backup keeps of a message: not why it failed, and of a call not how it went, which the service tells. */
export function storeMessage(message: LocalMessage): v.InferInput<typeof StoredMessage> {
  const { call, rich, replyToId, threadRootId, serverTs, editedAt } = message;
  return {
    id: message.id,
    conversationId: message.conversationId,
    senderUserId: message.senderUserId,
    senderDeviceId: message.senderDeviceId,
    outgoing: message.outgoing,
    kind: message.kind,
    text: message.text,
    ...(replyToId !== null && { replyToId }),
    ...(threadRootId !== null && { threadRootId }),
    mentionsJson: JSON.stringify(message.mentionAll ? [...message.mentions, EVERYONE] : message.mentions),
    attachmentsJson: JSON.stringify(message.attachments),
    sentAt: message.sentAt,
    ...(serverTs !== null && { serverTs }),
    sortTs: message.sortTs,
    status: message.status,
    ...(editedAt !== null && { editedAt }),
    deleted: message.deleted,
    pinned: message.pinned,
    reactionsJson: JSON.stringify(message.reactions),
    readByJson: JSON.stringify(message.readBy),
    deliveredToJson: JSON.stringify(message.deliveredTo),
    ...(call && { callJson: JSON.stringify({ callId: call.callId, video: call.video }) }),
    ...(rich && { richJson: JSON.stringify(rich) }),
    forwarded: message.forwarded,
    ...(message.sealed && { sealed: true }),
  };
}

/** Null for kinds that no backup should hold. */
export function restoreMessage(stored: StoredMessage): LocalMessage | null {
  const { kind } = stored;
  if (kind !== "text" && kind !== "call") return null;
  const mentions = readJson(ids, stored.mentionsJson) ?? [];
  const attachments = readJson(list(AttachmentRef, 100), stored.attachmentsJson) ?? [];
  const reactions = Object.entries(readJson(Reactions, stored.reactionsJson) ?? {});
  const rich = readJson(RichContent, stored.richJson);
  return {
    id: stored.id,
    conversationId: stored.conversationId,
    senderUserId: stored.senderUserId,
    senderDeviceId: stored.senderDeviceId,
    outgoing: stored.outgoing,
    kind,
    text: stored.text,
    replyToId: stored.replyToId,
    threadRootId: stored.threadRootId,
    mentions: mentions.filter((id) => id !== EVERYONE),
    mentionAll: mentions.includes(EVERYONE),
    attachments: attachments.map((file) => ({ ...file, name: sanitizeFileName(file.name) })),
    sentAt: stored.sentAt,
    serverTs: stored.serverTs,
    sortTs: stored.sortTs,
    status: MESSAGE_STATUSES.find((status) => status === stored.status) ?? "RECEIVED",
    errorText: null,
    editedAt: stored.editedAt,
    deleted: stored.deleted,
    pinned: stored.pinned,
    reactions: Object.fromEntries(reactions.filter(([, users]) => users.length > 0)),
    readBy: readJson(ids, stored.readByJson) ?? [],
    deliveredTo: readJson(ids, stored.deliveredToJson) ?? [],
    call: readJson(Call, stored.callJson),
    rich: rich && Object.keys(rich).length > 0 ? rich : null,
    forwarded: stored.forwarded,
    ...(stored.sealed && { sealed: true }),
  };
}

const Json = v.pipe(v.string(), v.parseJson());

function readJson<Schema extends v.GenericSchema>(
  schema: Schema,
  json: string | null,
): v.InferOutput<Schema> | null {
  const parsed = v.safeParse(Json, json);
  const read = parsed.success ? v.safeParse(schema, parsed.output) : null;
  return read?.success ? read.output : null;
}
