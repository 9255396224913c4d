/** What each kind of payload does to the device's records. */
import { isValidReactionEmoji } from "../../../../contract/messages/expression-rules";
import {
  type MessagePayload,
  mentionsFromPayload,
  parseMessagePayload,
} from "../../../../contract/messages/message-payload";
import type { QueueItem } from "../../../../contract/messages/message-records";
import type { LocalMessage } from "../../messages/local-message";
import {
  applyDelete,
  applyEdit,
  withDeliveredTo,
  withPinned,
  withReaction,
  withReadBy,
  withVotes,
} from "../../messages/message-changes";
import { isCommunityChannel } from "../../messages/posting-rules";
import { messageFromPayload } from "../../messages/received-messages";
import { closePollBy } from "../../messages/rich/polls";
import { ensureUser } from "../connection/people";
import { type Engine, engineMemory } from "../engine";
import {
  applyReadMark,
  bumpSummary,
  conversationSummary,
  countAnew,
  forgetCall,
  hearCalls,
  refreshPreview,
} from "../reading/conversation-summaries";
import { whoIsCalled } from "../reading/mentioned";
import { noteNews, tellNews } from "../reading/news";
import { applyThreadMark, markReadSoon, seeThreadSoon } from "../reading/reading";
import { viewedConversation, viewedThread } from "../reading/reading-place";
import { isOpenCall, noteCall, threadOf } from "../reading/thread-calls";
import { changeMessage, show } from "./message-status";
import { isOvertaken, noteChange, waitsForOwnChange } from "./newest-change";
import { recordUnsupported } from "./placeholders";

export interface Arrival {
  item: QueueItem;
  cls: "message" | "control";
  /** Sent by this account. */
  outgoing: boolean;
  serverTs: number;
  /** A placeholder of this id may be replaced. */
  mayReplace?: boolean;
  /** From the past, and so no news. */
  history?: boolean;
  /** Has waited for its message. */
  isHeld?: boolean;
  /** This device's own, which the service hasn't answered yet. */
  isUnsent?: boolean;
  /** Those whose devices have it already. */
  deliveredTo?: readonly string[];
}

type Applier = (engine: Engine, payload: MessagePayload, arrival: Arrival) => Promise<void>;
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
    if (!emoji || !isValidReactionEmoji(emoji, isInCommunity(engine, arrival.item.conversationId))) return;
    await changeTarget(engine, payload, arrival, (target) =>
      withReaction(target, arrival.item.senderUserId, emoji, add),
    );
  },
  pin: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) => withPinned(target, payload.pinned === true)),
  vote: (engine, payload, arrival) => {
    const { choices, anonymous } = payload;
    const vote = { voterId: arrival.item.senderUserId, choices, anonymous, time: arrival.serverTs };
    return changeTarget(engine, payload, arrival, (target) => withVotes(target, [vote]));
  },
  poll_close: (engine, payload, arrival) =>
    changeTarget(engine, payload, arrival, (target) => {
      if (!target.rich?.poll) return null;
      return { ...target, rich: closePollBy(target.rich, target.senderUserId, arrival.item.senderUserId) };
    }),
  read: applyRead,
};

export async function applyPayload(engine: Engine, payload: MessagePayload, arrival: Arrival): Promise<void> {
  const { item, cls, outgoing, serverTs, history } = arrival;
  if (Object.hasOwn(APPLIERS, payload.type)) {
    await APPLIERS[payload.type]?.(engine, payload, arrival);
    return;
  }
  if (cls === "message") {
    await recordUnsupported(engine, item, `payload type ${payload.type.slice(0, 40)}`);
    return;
  }
  // Calls ring now, not when somebody reads up.
  if (history) return;
  const { conversationId, messageId, senderUserId, senderDeviceId } = item;
  const control = { payload, conversationId, messageId, senderUserId, senderDeviceId, outgoing, serverTs };
  for (const { controls } of engine.areas) {
    if (controls && Object.hasOwn(controls, payload.type)) await controls[payload.type]?.(engine, control);
  }
}

/** Unread messages that came with a page of the history before the queue has told of them. */
const untold = engineMemory(() => new Set<string>());

async function addMessage(engine: Engine, payload: MessagePayload, arrival: Arrival): Promise<void> {
  const { item, outgoing, serverTs, mayReplace, history, deliveredTo = [] } = arrival;
  const { conversationId, messageId } = item;
  const conversation = engine.state.get().conversations[conversationId] ?? null;
  const isAllConfirmed = item.payload.mentionAll === true;
  const mentions = mentionsFromPayload(payload, isAllConfirmed, conversation?.type ?? null);
  const received = messageFromPayload(payload, item, outgoing, serverTs, mentions);
  const message = outgoing ? deliveredTo.reduce(withDeliveredTo, received) : received;
  if (mayReplace) await engine.store.putMessage(message);
  else if (!(await engine.store.insertMessageIfAbsent(message))) return;
  if (!history) {
    if (!outgoing && !message.rich?.webhook) await ensureUser(engine, message.senderUserId);
    show(engine, message);
  }
  await replayPending(engine, conversationId, messageId);
  if (!history) return await announce(engine, (await engine.store.message(messageId)) ?? message);
  const { readUpTo } = await conversationSummary(engine, conversationId);
  if (!outgoing && serverTs > readUpTo) untold(engine).add(messageId);
}

/** The queue brings a message that came with the history a moment ago. */
export async function meetAgain(engine: Engine, message: LocalMessage): Promise<void> {
  show(engine, message);
  if (untold(engine).delete(message.id)) await announce(engine, message);
}

async function announce(engine: Engine, message: LocalMessage): Promise<void> {
  const { conversationId, outgoing, deleted } = message;
  const calls = whoIsCalled(engine, message);
  const rootId = threadOf(engine, message);
  const isReadInThread = rootId !== null && viewedThread(engine) === rootId;
  // Whoever is called in a thread doesn't see it beside the thread.
  const isInTimeline = viewedConversation(engine) === conversationId && !(rootId && calls);
  const isViewed = isReadInThread || isInTimeline;
  if (calls && !deleted && !isReadInThread) noteCall(engine, message);
  // They have answered there on another device.
  if (rootId && outgoing) await hearCalls(engine, (call) => call.rootId === rootId);
  await bumpSummary(engine, message, {
    unread: !outgoing && !deleted && !isViewed,
    mention: !isViewed && isOpenCall(engine, message.id),
  });
  if (outgoing) return;
  if (!isViewed) noteNews(engine, message, calls);
  else if (isReadInThread) seeThreadSoon(engine, rootId, () => void announceMissed(engine, message));
  else markReadSoon(engine, conversationId, () => void announceMissed(engine, message));
}

async function announceMissed(engine: Engine, message: LocalMessage): Promise<void> {
  await announce(engine, (await engine.store.message(message.id)) ?? message);
  await tellNews(engine);
}

function isInCommunity({ state }: Engine, conversationId: string): boolean {
  const conversation = state.get().conversations[conversationId];
  return conversation !== undefined && isCommunityChannel(conversation);
}

/** A change may arrive before its message: then it waits for it. */
async function changeTarget(
  engine: Engine,
  payload: MessagePayload,
  arrival: Arrival,
  change: Change,
): Promise<void> {
  const { target } = payload;
  const { item, serverTs, history, isHeld, isUnsent } = arrival;
  const { conversationId, messageId: id, senderUserId } = item;
  if (!target) return;
  const meetLater = () => void changeTarget(engine, payload, arrival, change);
  if (!isUnsent) {
    if (waitsForOwnChange(engine, payload, senderUserId, meetLater)) return;
    noteChange(engine, payload, senderUserId, serverTs);
  }
  if (!(await engine.store.message(target))) {
    const payloadJson = JSON.stringify(payload);
    const receivedAt = Date.now();
    const control = { id, conversationId, target, senderUserId, payloadJson, serverTs, receivedAt, isUnsent };
    await engine.store.holdControl(control);
    if (payload.type === "delete") await forgetCall(engine, conversationId, target);
    return;
  }
  const mayModerate = isInCommunity(engine, conversationId);
  let before = null as LocalMessage | null;
  const changed = await changeMessage(engine, target, (message) => {
    if (message.conversationId !== conversationId) return null;
    // A newer one may have come while this one waited.
    if (!isUnsent && isOvertaken(engine, payload, senderUserId, serverTs)) return null;
    before = message;
    return change(message, mayModerate);
  });
  if (changed && (payload.type === "edit" || payload.type === "delete")) {
    await refreshPreview(engine, conversationId);
  }
  // One whose changes had to wait for it is counted as it is by now.
  if (before && changed && !history && !isHeld) await countAnew(engine, before, changed);
}

export async function replayPending(
  engine: Engine,
  conversationId: string,
  messageId: string,
): Promise<void> {
  for (const control of await engine.store.takeControls(conversationId, messageId)) {
    const payload = parseMessagePayload(control.payloadJson);
    if (!payload) continue;
    const { id, senderUserId, serverTs, isUnsent } = control;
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
    const outgoing = senderUserId === engine.device.userId;
    const arrival = { item, cls: "control", outgoing, serverTs, isHeld: true, isUnsent } as const;
    await applyPayload(engine, payload, arrival);
  }
}

async function applyRead(
  engine: Engine,
  { upTo, threadRoot }: MessagePayload,
  arrival: Arrival,
): Promise<void> {
  const { conversationId, senderUserId } = arrival.item;
  if (upTo === undefined) return;
  if (arrival.outgoing) {
    if (threadRoot) await applyThreadMark(engine, threadRoot, upTo);
    else if (!arrival.history) await applyReadMark(engine, conversationId, upTo);
    return;
  }
  for (const { id } of await engine.store.outgoingUpTo(conversationId, upTo, senderUserId)) {
    await changeMessage(engine, id, (message) => withReadBy(message, senderUserId));
  }
}
