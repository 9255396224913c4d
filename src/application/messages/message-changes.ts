/**
 * What edits, reactions and receipts make of a message: each answers a changed copy, or the message itself when
 * nothing changes. What somebody may not do answers null.
 */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { bareEmoji } from "../../../contract/text/emoji";
import type { LocalMessage } from "./local-message";
import { mergeBotEdit } from "./rich/bot-fields";
import { applyVotes, type Vote } from "./rich/polls";

/** Only its sender edits a message. */
export function applyEdit(
  message: LocalMessage,
  editorId: string,
  edit: MessagePayload,
  editedAt: number,
): LocalMessage | null {
  if (message.senderUserId !== editorId || message.deleted) return null;
  return {
    ...message,
    text: edit.text ?? "",
    editedAt,
    mentions: edit.mentions ? [...new Set(edit.mentions)] : message.mentions,
    rich: mergeBotEdit(message.rich, edit),
  };
}

/** In places with moderators the service decides who may delete the messages of others. */
function mayDeleteMessage(message: LocalMessage, deleterId: string, mayModerate = false): boolean {
  return message.senderUserId === deleterId || mayModerate;
}

export function applyDelete(
  message: LocalMessage,
  deleterId: string,
  mayModerate = false,
): LocalMessage | null {
  if (!mayDeleteMessage(message, deleterId, mayModerate)) return null;
  return { ...message, deleted: true, text: "", attachments: [], rich: null };
}

/** Keyboards write some emoji in two ways, and earlier versions counted each for itself. */
function formsOf({ reactions }: Pick<LocalMessage, "reactions">, emoji: string): string[] {
  return Object.keys(reactions).filter((known) => bareEmoji(known) === bareEmoji(emoji));
}

function reactorsOf(message: Pick<LocalMessage, "reactions">, emoji: string): string[] {
  return [...new Set(formsOf(message, emoji).flatMap((form) => message.reactions[form] ?? []))];
}

export function hasReacted(message: Pick<LocalMessage, "reactions">, userId: string, emoji: string): boolean {
  return reactorsOf(message, emoji).includes(userId);
}

export function withReaction(
  message: LocalMessage,
  userId: string,
  emoji: string,
  on: boolean,
): LocalMessage {
  const reactions = new Map(Object.entries(message.reactions));
  const [kept = emoji, ...others] = formsOf(message, emoji);
  const before = reactorsOf(message, emoji);
  if (before.includes(userId) === on) return message;
  for (const other of others) reactions.delete(other);
  const users = on ? [...before, userId] : before.filter((id) => id !== userId);
  if (users.length > 0) reactions.set(kept, users);
  else reactions.delete(kept);
  return { ...message, reactions: Object.fromEntries(reactions) };
}

export function withVotes(message: LocalMessage, votes: readonly Vote[]): LocalMessage | null {
  if (!message.rich?.poll || message.deleted) return null;
  return { ...message, rich: applyVotes(message.rich, votes) };
}

export function withPinned(message: LocalMessage, pinned: boolean): LocalMessage {
  return message.pinned === pinned ? message : { ...message, pinned };
}

/** A message that never reached the service can't have been read: it keeps its status, and with it the way to send it. */
export function withReadBy(message: LocalMessage, userId: string): LocalMessage {
  const { serverTs, status, readBy } = message;
  if (serverTs === null || status === "FAILED" || status === "HELD") return message;
  if (status === "READ" && readBy.includes(userId)) return message;
  return { ...message, readBy: withId(readBy, userId), status: "READ" };
}

export function withDeliveredTo(message: LocalMessage, userId: string): LocalMessage {
  const { status, deliveredTo } = message;
  const isNews = status === "SENT" || status === "SENDING";
  if (!isNews && deliveredTo.includes(userId)) return message;
  return { ...message, deliveredTo: withId(deliveredTo, userId), status: isNews ? "DELIVERED" : status };
}

function withId(ids: string[], id: string): string[] {
  return ids.includes(id) ? ids : [...ids, id];
}
