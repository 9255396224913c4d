/**
 * Reads what one person sees of a conversation: what everybody sees and what is for them alone, without the people they
 * have blocked.
 */
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { blockedBy } from "../../people/block-records";
import { comesFrom, type Said } from "../../people/reach";
import type { Access } from "../../rights/access";
import { isPastOpenToAll } from "../../rights/open-channels";
import type { ConversationRecord, MemberRecord } from "../../rights/records";
import type { Service } from "../../service";
import type { EventRecord, MessageRecord } from "../records";
import { conversationTables } from "../tables";
import { ownCopyId } from "./describe-event";

export interface Viewer {
  userId: string;
  conversationId: string;
  hasOwnMessages: boolean;
  blocked: ReadonlySet<string>;
  /** The time from which on the person may read. */
  since: number | null;
}

/** Undefined where the whole past is open. Whoever has begun afresh and comes back to a closed place finds it closed, too. */
export function closedUpTo(
  service: Service,
  conversation: ConversationRecord,
  member: MemberRecord,
): number | undefined {
  const keysSince = service.users.get(member.userId)?.keysSince;
  if (member.closedUpTo !== undefined || keysSince === undefined) return member.closedUpTo;
  // What was said after they came stands behind that in the order, whatever the clock told when they began.
  return isPastOpenToAll(service, conversation) ? undefined : Math.min(keysSince, member.joinedAt);
}

/** Whether a member reads what was said at that time in any place: finding out takes less than asking for their rights. */
export function surelyReads(service: Service, member: MemberRecord, serverTs: number): boolean {
  const { userId, joinedAt, closedUpTo = 0 } = member;
  return serverTs > Math.max(joinedAt, closedUpTo, service.users.get(userId)?.keysSince ?? 0);
}

export function viewerOf(service: Service, { conversation, member, standings }: Access): Viewer {
  const { userId, conversationId, hasOwnMessages, joinedAt } = member;
  const isNewcomer = conversation.type === "CHANNEL" && !standings.at(conversation).has("messages.history");
  return {
    userId,
    conversationId,
    hasOwnMessages,
    // In a direct conversation the service keeps the messages of a blocked person to that person.
    blocked: conversation.type === "DM" ? new Set() : blockedBy(service, userId),
    since: Math.max(isNewcomer ? joinedAt : 0, closedUpTo(service, conversation, member) ?? 0) || null,
  };
}

export interface Place {
  serverTs: number;
  id: string;
}

interface Range {
  after?: Partial<Place>;
  before?: Partial<Place>;
  limit: number;
  descending?: boolean;
}

type Placed = Place & Said;

/** Reads on until there are enough records that the person sees. */
export function listSeen<T extends Placed>(
  { userId, hasOwnMessages, blocked, since }: Viewer,
  range: Range,
  read: (onlyFor: string | null, range: Range) => T[],
): T[] {
  const direction = range.descending ? -1 : 1;
  const inOrder = (one: Place, other: Place) =>
    direction * (one.serverTs - other.serverTs || (one.id < other.id ? -1 : 1));
  const found: T[] = [];
  let rest = since === null || range.after ? range : { ...range, after: { serverTs: since } };
  for (;;) {
    const shared = read(null, rest);
    const batch = hasOwnMessages
      ? [...shared, ...read(userId, rest)].sort(inOrder).slice(0, range.limit)
      : shared;
    found.push(...batch.filter((record) => !comesFrom(blocked, record)));
    const last = batch.at(-1);
    if (!last || batch.length < range.limit || found.length >= range.limit)
      return found.slice(0, range.limit);
    rest = range.descending ? { ...rest, before: last } : { ...rest, after: last };
  }
}

/** Undefined as well for a message of another conversation. */
export function seenMessage(service: Service, viewer: Viewer, id: string): MessageRecord | undefined {
  const { messages } = conversationTables(service);
  const message = messages.get(id) ?? messages.get(ownCopyId(id, viewer.userId));
  return message && sees(viewer, message) ? message : undefined;
}

/**
 * Moderators delete and pin for the whole conversation, also for those who have blocked them; and in a voice room anybody
 * may be the one who has the key.
 */
export function concernsAll({ type }: MessagePayload): boolean {
  return ["delete", "pin", "call_invite", "call_key_request"].includes(type);
}

/** What holds of the message itself is true for everybody; the rest belongs to whoever did it. */
export function seesChange({ userId, blocked }: Viewer, event: EventRecord): boolean {
  const { onlyFor, payload } = event;
  if (payload.type === "delete") return true;
  if (onlyFor !== null && onlyFor !== userId) return false;
  return concernsAll(payload) || !comesFrom(blocked, event);
}

export function sees({ userId, conversationId, since, blocked }: Viewer, message: MessageRecord): boolean {
  return (
    message.conversationId === conversationId &&
    (message.onlyFor === null || message.onlyFor === userId) &&
    message.serverTs > (since ?? 0) &&
    !comesFrom(blocked, message)
  );
}
