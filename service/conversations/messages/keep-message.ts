/** Puts a message where it will be looked for: in the history, on its shelves, in its thread and under its words. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { memberId, membershipOf } from "../../rights/access";
import { otherInDirect } from "../../rights/direct";
import type { Service } from "../../service";
import type { EventRecord, MessageRecord } from "../records";
import { conversationTables } from "../tables";
import { ownCopyId, publicId } from "./describe-event";
import { followText } from "./due-words";
import { noteUses } from "./file-uses";

/** Lists that are read on their own. A thread has one as well. */
export type Shelf = "pins" | "media" | "files";

export const shelfOf = (conversationId: string, shelf: Shelf) => `${shelf} ${conversationId}`;
export const shelfOfThread = (conversationId: string, rootId: string) => `thread ${conversationId} ${rootId}`;

export function keepMessage(service: Service, message: MessageRecord): void {
  conversationTables(service).messages.put(message);
  for (const shelf of shelvesFor(message)) putOnShelf(service, message, shelf);
  if (message.payload.threadRoot) countReply(service, message, message.payload.threadRoot, 1);
  followText(service, message);
  keepMentions(service, message);
  noteUses(service, message);
  if (message.onlyFor !== null) noteOwnLane(service, message.conversationId, message.onlyFor);
}

function noteOwnLane(service: Service, conversationId: string, userId: string): void {
  const { members, ownLanes } = conversationTables(service);
  const id = memberId(conversationId, userId);
  if (ownLanes.get(id)) return;
  ownLanes.put({ id, conversationId, userId });
  if (members.get(id)) members.update(id, { hasOwnMessages: true });
}

/** For the devices that have yet to hear of it. */
export function keepControl(service: Service, event: EventRecord): void {
  const { type, target } = event.payload;
  conversationTables(service).controls.put({ ...event, edited: type === "edit" ? target : undefined });
}

/** What is left says only that there was a message: nobody gets its words or files any more, on whatever road. */
export function clearMessage(service: Service, message: MessageRecord): void {
  const { messages, changesOf, editsOf, shelves, mentions } = conversationTables(service);
  const { conversationId, payload } = message;
  for (const shelf of [...shelvesFor(message), shelfOf(conversationId, "pins")]) {
    shelves.remove(shelfId(message, shelf));
  }
  // Two may delete it at the same time.
  if (payload.threadRoot && !message.deleted) countReply(service, message, payload.threadRoot, -1);
  for (const called of calledBy(message)) mentions.remove(mentionId(message, called));
  changesOf.removeAll({ target: message.id });
  editsOf.removeAll({ edited: message.id });
  for (const area of service.areas) area.forgetMessage?.(service, message);
  const { threadRoot, replyTo } = payload;
  const rest = { type: "text", text: "", threadRoot, replyTo };
  const cleared = { ...message, deleted: true, mentionAll: false, calledByRole: undefined, payload: rest };
  messages.put(cleared);
  followText(service, cleared, payload.text);
}

export function putOnShelf(service: Service, message: MessageRecord, shelf: string): void {
  const { id: messageId, conversationId, onlyFor, serverTs, senderUserId, saidFor } = message;
  const place = { shelf, conversationId, onlyFor, serverTs, senderUserId, saidFor, messageId };
  conversationTables(service).shelves.put({ id: shelfId(message, shelf), ...place });
}

export function takeOffShelf(service: Service, message: MessageRecord, shelf: string): void {
  conversationTables(service).shelves.remove(shelfId(message, shelf));
}

const shelfId = ({ id }: MessageRecord, shelf: string) => `${id} ${shelf}`;

function shelvesFor({ conversationId, payload }: MessageRecord): string[] {
  const { attachments = [], threadRoot } = payload;
  const files = attachments.filter(({ voice }) => !voice);
  return [
    ...(files.some(isMedia) ? [shelfOf(conversationId, "media")] : []),
    ...(files.some((file) => !isMedia(file)) ? [shelfOf(conversationId, "files")] : []),
    ...(threadRoot ? [shelfOfThread(conversationId, threadRoot)] : []),
  ];
}

function isMedia({ mime }: AttachmentRef): boolean {
  return /^(?:image|video)\//i.test(mime);
}

function countReply(service: Service, reply: MessageRecord, rootId: string, difference: 1 | -1): void {
  const { messages, threads } = conversationTables(service);
  const { conversationId, onlyFor, serverTs } = reply;
  const id = onlyFor === null ? rootId : ownCopyId(rootId, onlyFor);
  const thread = threads.get(id);
  const replyCount = (thread?.replyCount ?? 0) + difference;
  if (replyCount <= 0) {
    threads.remove(id);
    return;
  }
  const senderUserId = thread?.senderUserId ?? (messages.get(rootId) ?? messages.get(id))?.senderUserId ?? "";
  const latest = Math.max(thread?.serverTs ?? 0, difference > 0 ? serverTs : 0);
  threads.put({ id, conversationId, onlyFor, senderUserId, serverTs: latest, replyCount });
}

/** After an edit those are called whom the message calls now. */
export function keepMentions(service: Service, message: MessageRecord, before?: MessageRecord): void {
  const { mentions } = conversationTables(service);
  const { conversationId, senderUserId, saidFor, serverTs } = message;
  const isMember = (called: string) =>
    membershipOf(service, conversationId, called.slice(memberId(conversationId, "").length)) !== undefined;
  if (message.onlyFor !== null || otherInDirect(conversationId, senderUserId) !== null) return;
  for (const called of before ? calledBy(before) : []) mentions.remove(mentionId(message, called));
  for (const called of calledBy(message)) {
    if (called !== conversationId && !isMember(called)) continue;
    const id = mentionId(message, called);
    mentions.put({ id, conversationId, called, senderUserId, saidFor, serverTs });
  }
}

/** Whoever is called with everybody else isn't counted again by name. */
function calledBy({ conversationId, mentionAll, payload, calledByRole = [] }: MessageRecord): string[] {
  if (mentionAll) return [conversationId];
  const called = new Set([...(payload.mentions ?? []), ...calledByRole]);
  return [...called].map((userId) => memberId(conversationId, userId));
}

const mentionId = (message: MessageRecord, called: string) => `${publicId(message)} ${called}`;
