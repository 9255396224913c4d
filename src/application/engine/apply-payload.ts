/** What each kind of payload does to the device's records. */
import { isValidReactionEmoji } from "../../media/expression-rules";
import type { LocalMessage } from "../messages/local-message";
import { applyDelete, applyEdit, withPinned, withReaction, withReadBy } from "../messages/message-changes";
import { type MessagePayload, mentionsFromPayload, parseMessagePayload } from "../messages/message-payload";
import { isCommunityChannel } from "../messages/posting-rules";
import { messageFromPayload } from "../messages/received-messages";
import { applyVote, closePollBy } from "../messages/rich/polls";
import { notifyIncoming } from "../notifications/incoming";
import type { Conversation } from "../records/conversations";
import type { QueueItem } from "../records/messages";
import { everyoneMentionsAllowed } from "../workspace-prefs";
import { bumpSummary, readElsewhere, refreshPreview } from "./conversation-summaries";
import type { Engine } from "./engine";
import { show, storeAndShow } from "./message-status";
import { ensureUser } from "./people";
import { recordUnsupported } from "./placeholders";
import { markReadSoon } from "./reading";
import { viewedConversation } from "./reading-place";

/**
 * What is known about a payload besides its content. It comes with a received item, or is put
 * together by replayPending for a change that had to wait.
 */
export interface Arrival {
  item: QueueItem;
  /**
   * Decides what happens to a type without an applier: a "message" leaves a placeholder, a
   * "control" is offered to the areas.
   */
  cls: "message" | "control";
  /** Sent by this account. */
  outgoing: boolean;
  serverTs: number;
  /** A placeholder of this id may be replaced. */
  mayReplace?: boolean;
  /** From the past, and so no news. */
  history?: boolean;
}

type Applier = (engine: Engine, payload: MessagePayload, arrival: Arrival) => Promise<void>;
/**
 * Gives the changed copy, or null or the same object when there is nothing to do. changeTarget
 * compares by identity, so a change must not alter the target in place.
 */
type Change = (target: LocalMessage, mayModerate: boolean) => LocalMessage | null;

const APPLIERS: Readonly<Record<string, Applier>> = {
  text: addMessage,
  edit: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) =>
      applyEdit(target, arrival.item.senderUserId, payload, arrival.serverTs),
    ),
  delete: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target, mayModerate) =>
      applyDelete(target, arrival.item.senderUserId, mayModerate),
    ),
  reaction: async (engine, payload, arrival) => {
    const { emoji, add = true } = payload;
    // Checked before the target is looked for, so an emoji that isn't allowed here is not held for
    // later either. A payload that doesn't say whether to add counts as adding.
    if (!emoji || !isValidReactionEmoji(emoji, isInCommunity(engine, arrival.item.conversationId))) return;
    await changeTarget(engine, payload, arrival, (target) =>
      withReaction(target, arrival.item.senderUserId, emoji, add),
    );
  },
  // Anything but true unpins, a missing value included.
  pin: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) => withPinned(target, payload.pinned === true)),
  vote: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) => {
      // A vote on a deleted message, or on one without a poll, changes nothing. A vote without
      // choices goes on as an empty list.
      if (!target.rich?.poll || target.deleted) return null;
      const { choices = [], anonymous } = payload;
      const { serverTs, item } = arrival;
      return { ...target, rich: applyVote(target.rich, item.senderUserId, choices, serverTs, anonymous) };
    }),
  poll_close: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) => {
      if (!target.rich?.poll) return null;
      return { ...target, rich: closePollBy(target.rich, target.senderUserId, arrival.item.senderUserId) };
    }),
  read: applyRead,
};

export async function applyPayload(engine: Engine, payload: MessagePayload, arrival: Arrival): Promise<void> {
  const { item, cls, outgoing, serverTs, history } = arrival;
  // The type comes from the sender, so only own keys count: a type like "constructor" would
  // otherwise find something on the prototype.
  if (Object.hasOwn(APPLIERS, payload.type)) {
    await APPLIERS[payload.type]?.(engine, payload, arrival);
    return;
  }
  if (cls === "message") {
    // The sender chose the type's name, so no more than 40 characters of it are kept.
    await recordUnsupported(engine, item, `payload type ${payload.type.slice(0, 40)}`);
    return;
  }
  // Calls ring now, not when somebody reads up.
  if (history) return;
  const { conversationId, messageId, senderUserId, senderDeviceId } = item;
  const control = { payload, conversationId, messageId, senderUserId, senderDeviceId, outgoing, serverTs };
  // Goes on after a match, so several areas may handle the same type, one after the other.
  for (const { controls } of engine.areas) {
    if (controls && Object.hasOwn(controls, payload.type)) await controls[payload.type]?.(engine, control);
  }
}

/**
 * Stores a message, applies the changes that waited for it, and then updates the summary and
 * notifies. Messages from the past stop after the second step: they aren't shown, counted or
 * announced here.
 */
async function addMessage(engine: Engine, payload: MessagePayload, arrival: Arrival): Promise<void> {
  const { item, outgoing, serverTs, mayReplace, history } = arrival;
  const { conversationId, messageId } = item;
  const conversation = engine.state.get().conversations[conversationId] ?? null;
  // Whether everybody is really called is taken from the queue item, not from what the message
  // says of itself.
  const isAllConfirmed = item.payload.mentionAll === true;
  const mentions = mentionsFromPayload(payload, isAllConfirmed, conversation?.type ?? null);
  const message = messageFromPayload(payload, item, outgoing, serverTs, mentions);
  if (mayReplace) await engine.store.putMessage(message);
  else if (!(await engine.store.insertMessageIfAbsent(message))) return;
  if (!history) {
    // Awaited first, so the sender has been looked up before the message shows.
    if (!outgoing) await ensureUser(engine, message.senderUserId);
    show(engine, message);
  }
  // Has to follow the storing, because changeTarget looks for the target in the store and would
  // hold the change again.
  await replayPending(engine, conversationId, messageId);
  if (history) return;

  const isViewed = viewedConversation(engine) === conversationId;
  const calls = outgoing ? null : whoIsCalled(engine, message, conversation);
  // A message from somebody else that calls this user counts as unread and as a mention. With its
  // conversation in view it counts as neither, and is marked read below instead.
  await bumpSummary(engine, message, {
    unread: !outgoing && !isViewed,
    mention: calls !== null && !isViewed,
  });
  if (outgoing) return;
  if (isViewed) markReadSoon(engine, conversationId);
  else notifyIncoming(engine, message, conversation, calls);
}

/** Whether a message calls this user by name, or with everybody, as far as they let it. */
function whoIsCalled(
  engine: Engine,
  { mentions, mentionAll }: LocalMessage,
  conversation: Conversation | null,
): "me" | "all" | null {
  // Comes first, so a call by name counts even for those who don't let everybody-mentions through.
  if (mentions.includes(engine.device.userId)) return "me";
  if (!mentionAll) return null;
  const prefs = conversation?.orgId ? engine.state.get().nav[conversation.orgId] : undefined;
  return everyoneMentionsAllowed(prefs) ? "all" : null;
}

function isInCommunity({ state }: Engine, conversationId: string): boolean {
  const conversation = state.get().conversations[conversationId];
  // A conversation that isn't known here counts as outside a community.
  return conversation !== undefined && isCommunityChannel(conversation);
}

/** A change may arrive before its message: then it waits for it. */
async function changeTarget(
  engine: Engine,
  payload: MessagePayload,
  { item, serverTs }: Arrival,
  change: Change,
): Promise<void> {
  const { target: targetId } = payload;
  const { conversationId, messageId: id, senderUserId } = item;
  if (!targetId) return;
  const target = await engine.store.message(targetId);
  if (!target) {
    const payloadJson = JSON.stringify(payload);
    const receivedAt = Date.now();
    // Held under the change's own id, with sender and time, so that replayPending can apply it as
    // if it arrived now.
    await engine.store.holdControl({
      id,
      conversationId,
      target: targetId,
      senderUserId,
      payloadJson,
      serverTs,
      receivedAt,
    });
    return;
  }
  // A change reaches only messages of the conversation it was sent in, even if it names an id from
  // another.
  if (target.conversationId !== conversationId) return;
  const changed = change(target, isInCommunity(engine, conversationId));
  if (!changed || changed === target) return;
  await storeAndShow(engine, changed);
  // Reactions, pins and votes leave the preview as it is.
  if (payload.type === "edit" || payload.type === "delete") await refreshPreview(engine, conversationId);
}

/**
 * Applies the changes that arrived before this message. The item is rebuilt from what was held,
 * with empty values for the rest, and keeps the change's original server time.
 */
async function replayPending(engine: Engine, conversationId: string, messageId: string): Promise<void> {
  for (const control of await engine.store.takeControls(conversationId, messageId)) {
    const payload = parseMessagePayload(control.payloadJson);
    // Skips what can't be read, so the changes after it still apply.
    if (!payload) continue;
    const { id, senderUserId, serverTs } = control;
    const item: QueueItem = {
      id: 0,
      kind: "envelope",
      conversationId,
      messageId: id,
      senderUserId,
      senderDeviceId: "",
      createdAt: serverTs,
      expiresAt: serverTs,
      payload: {},
    };
    // Wasn't held with the change, so it is worked out again from the sender.
    const outgoing = senderUserId === engine.device.userId;
    await applyPayload(engine, payload, { item, cls: "control", outgoing, serverTs });
  }
}

/**
 * Works in two directions: this account's own receipt means that it read on another device, while
 * somebody else's marks the messages sent from here, up to that point, as read by them.
 */
async function applyRead(engine: Engine, { upTo }: MessagePayload, arrival: Arrival): Promise<void> {
  const { conversationId, senderUserId } = arrival.item;
  if (upTo === undefined) return;
  if (arrival.outgoing) {
    // An own receipt from the past is dropped, as it says nothing new about what is unread now.
    if (!arrival.history) await readElsewhere(engine, conversationId, upTo);
    return;
  }
  for (const message of await engine.store.outgoingUpTo(conversationId, upTo, senderUserId)) {
    const read = withReadBy(message, senderUserId);
    // A repeated receipt gives back the same object, and then nothing is written or drawn.
    if (read !== message) await storeAndShow(engine, read);
  }
}
