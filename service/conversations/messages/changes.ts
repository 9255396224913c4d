/** Changes to messages: who may make them, and what holds of a message after them. */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { ApiFailure } from "../../failure";
import { refusal } from "../../rights/posting-rules";
import type { Rights } from "../../rights/rights";
import type { Service } from "../../service";
import type { EventRecord, MessageRecord } from "../records";
import { conversationTables } from "../tables";
import { followText } from "./due-words";
import { clearMessage, keepMentions, putOnShelf, shelfOf, takeOffShelf } from "./keep-message";
import { messageGone } from "./message-gone";
import { checkNewReaction, reactionKind } from "./reactions";

/** Throws unless this member may change the message so. There are rights only in a community's channel. */
export function checkChange(
  service: Service,
  payload: MessagePayload,
  target: MessageRecord | undefined,
  userId: string,
  rights: Rights | null,
): asserts target is MessageRecord {
  if (!target || (target.deleted && payload.type !== "delete")) {
    throw messageGone();
  }
  const isOwn = target.senderUserId === userId;
  const poll = target.payload.poll;
  switch (payload.type) {
    case "edit":
      if (!isOwn) throw new ApiFailure(403, "forbidden", "You can only edit your own messages.");
      if (!payload.text?.trim())
        throw new ApiFailure(400, "empty_message", "There is nothing in that message.");
      return;
    case "delete":
      if (!isOwn && !mayModerate(target, rights)) throw refusal("manage_messages_required");
      return;
    case "pin":
      if (rights && !rights.has("messages.manage")) throw refusal("manage_messages_required");
      return;
    case "reaction":
      checkReaction(service, payload, target, userId, rights);
      return;
    case "poll_close":
      if (!isOwn) throw new ApiFailure(403, "forbidden", "You can only close your own polls.");
      if (!poll) throw noPoll();
      return;
    case "vote":
      if (!poll) throw noPoll();
      if (isClosed(service, target)) throw new ApiFailure(403, "poll_closed", "This poll is closed.");
  }
}

function mayModerate({ payload }: MessageRecord, rights: Rights | null): boolean {
  if (!rights) return false;
  return rights.has("messages.manage") || (payload.threadRoot !== undefined && rights.has("threads.manage"));
}

function checkReaction(
  service: Service,
  { emoji = "", add = true }: MessagePayload,
  target: MessageRecord,
  userId: string,
  rights: Rights | null,
): void {
  if (!add) return;
  const { changesOf, conversations } = conversationTables(service);
  const isJoining = changesOf.count({ target: target.id, kind: reactionKind(emoji) }) > 0;
  if (!isJoining && rights && !rights.has("messages.react")) throw refusal("reactions_not_allowed");
  const orgId = conversations.get(target.conversationId)?.orgId ?? null;
  checkNewReaction(service, emoji, { target: target.id, userId, orgId });
}

function noPoll(): ApiFailure {
  return new ApiFailure(400, "invalid_payload", "That message has no poll.");
}

function isClosed(service: Service, { id, payload }: MessageRecord): boolean {
  const { changesOf } = conversationTables(service);
  const { endsAt } = payload.poll ?? {};
  const isOver = endsAt !== undefined && endsAt <= service.now();
  return isOver || changesOf.count({ target: id, kind: "poll_close" }) > 0;
}

/** Makes a change that has been checked. */
export function applyChange(service: Service, event: EventRecord, target: MessageRecord): void {
  const { payload } = event;
  const isAlone = event.onlyFor !== null && target.onlyFor === null;
  if (isAlone && payload.type !== "delete") {
    // To the other, who has blocked the sender, the message stays as it was.
    const isPin = payload.type === "pin";
    const kind = isPin ? `pin ${event.senderUserId}` : kindOf(payload);
    note(service, event, target.id, kind, !isPin && takesBack(payload));
    return;
  }
  const pins = shelfOf(target.conversationId, "pins");
  switch (payload.type) {
    case "edit":
      changeContent(service, target, payload);
      break;
    case "delete":
      clearMessage(service, target);
      break;
    case "pin":
      if (payload.pinned) putOnShelf(service, target, pins);
      else takeOffShelf(service, target, pins);
  }
  note(service, event, target.id, kindOf(payload), takesBack(payload));
}

/** People change the text alone, programs also their boxes and the like. */
function changeContent(
  service: Service,
  target: MessageRecord,
  { type: _, target: __, ...said }: MessagePayload,
): void {
  const mentions = said.mentions ?? target.payload.mentions;
  const changed = { ...target, payload: { ...target.payload, ...said, mentions } };
  conversationTables(service).messages.put(changed);
  followText(service, changed, target.payload.text);
  keepMentions(service, changed, target);
  for (const area of service.areas) area.followEdit?.(service, changed);
}

function kindOf({ type, emoji = "" }: MessagePayload): string {
  return type === "reaction" ? reactionKind(emoji) : type;
}

function takesBack({ type, add, pinned, choices = [] }: MessagePayload): boolean {
  return (
    (type === "reaction" && add === false) ||
    (type === "pin" && !pinned) ||
    (type === "vote" && choices.length === 0)
  );
}

/** Whoever reads the message later is told of this, but not of what it replaces. */
export function note(
  service: Service,
  event: EventRecord,
  target: string,
  kind: string,
  isTakenBack = false,
): void {
  const { changes } = conversationTables(service);
  // A pin belongs to the message, everything else to whoever did it.
  const id = [target, kind, ...(kind === "pin" ? [] : [event.senderUserId])].join(" ");
  if (isTakenBack) changes.remove(id);
  else {
    const reactedBy = event.payload.type === "reaction" ? event.senderUserId : undefined;
    changes.put({ id, conversationId: event.conversationId, target, kind, reactedBy, event });
  }
}
