/** Puts messages where they show, changes them one step after another, and keeps their status in step with the sending. */
import { parseMessagePayload } from "../../../../contract/messages/message-payload";
import { compareMessages, type LocalMessage } from "../../messages/local-message";
import type { MessageWindow } from "../../state/app-state";
import { keepNewest, showMessage, withChangedThread } from "../../state/state-changes";
import { keepUnchanged } from "../../state/unchanged";
import { type Engine, engineMemory } from "../engine";
import { refreshPreview } from "../reading/conversation-summaries";
import { readingPlace } from "../reading/reading-place";
import { SerialChains } from "../serial-chains";

/** Drawing more than this takes long. */
const MOST_SHOWN = 240;

export function show(engine: Engine, message: LocalMessage): void {
  const { conversationId, atLatest } = readingPlace(engine);
  const isReadFurtherUp = conversationId === message.conversationId && !atLatest;
  // Whoever writes waits for their own message, and for nothing else.
  if (!message.outgoing && !isReadFurtherUp) dropOldest(engine, message.conversationId);
  showWhere(engine, message, (window) => reaches(window, message));
}

/** They come back when the user scrolls up. A forum lists all of its posts. */
function dropOldest({ state }: Engine, conversationId: string): void {
  const { messages, conversations } = state.get();
  const window = messages[conversationId];
  if (!window || window.detached || window.items.length < MOST_SHOWN) return;
  if (conversations[conversationId]?.format === "forum") return;
  const shorter = keepNewest(window, MOST_SHOWN / 2);
  if (shorter === window) return;
  state.update((current) => ({
    ...current,
    messages: { ...current.messages, [conversationId]: shorter },
  }));
}

/** A message that was there before: whoever doesn't see it has scrolled elsewhere. */
export function showChange(engine: Engine, message: LocalMessage): void {
  showWhere(engine, message, ({ items }) => items.findLast(({ id }) => id === message.id) !== undefined);
}

function showWhere(
  { state }: Engine,
  message: LocalMessage,
  isInSight: (window: MessageWindow) => boolean,
): void {
  state.update((current) => {
    const window = current.messages[message.conversationId];
    const next = window && isInSight(window) ? showMessage(current, message) : current;
    return message.threadRootId === null ? next : withChangedThread(next, message.conversationId);
  });
}

/** What is older than all that is shown would seem to stand right before it. It shows once the user scrolls there. */
function reaches({ items: [first], hasMore }: MessageWindow, message: LocalMessage): boolean {
  return !first || !hasMore || compareMessages(message, first) >= 0;
}

export async function storeAndShow(engine: Engine, message: LocalMessage): Promise<void> {
  await engine.store.putMessage(message);
  show(engine, message);
}

const chains = engineMemory(() => new SerialChains());

/**
 * Changes a message as it stands at that moment: its receipts, its sending and its sender may all have something to say
 * at once. Answers the message as it is then; null when there is none, or the change isn't allowed.
 */
export function changeMessage(
  engine: Engine,
  id: string,
  change: (message: LocalMessage) => LocalMessage | null,
): Promise<LocalMessage | null> {
  return chains(engine).run(id, async () => {
    const message = await engine.store.message(id);
    const changed = message && change(message);
    if (!changed) return null;
    const next = keepUnchanged(message, changed);
    if (next === message) return message;
    await engine.store.putMessage(next);
    showChange(engine, next);
    return next;
  });
}

/** This machine's time decides about the place until the service has the message. */
export async function markWritten(engine: Engine, messageId: string, time: number): Promise<void> {
  const dated = await changeMessage(engine, messageId, (message) => ({
    ...message,
    sentAt: time,
    sortTs: time,
  }));
  if (dated) await refreshPreview(engine, dated.conversationId);
}

/** The service's time decides about the place from here on. One that waited long has another `sentAt` there as well. */
export async function markSent(
  engine: Engine,
  messageId: string,
  serverTs: number,
  sentAt?: number,
): Promise<void> {
  const known = await engine.store.message(messageId);
  if (!known) return;
  await keepUnsentBehind(engine, { ...known, sortTs: serverTs });
  await changeMessage(engine, messageId, (message) => {
    const isTold = message.status === "DELIVERED" || message.status === "READ";
    const status = isTold ? message.status : "SENT";
    const times = { sentAt: sentAt ?? message.sentAt, serverTs, sortTs: serverTs };
    return { ...message, ...times, status, errorText: null };
  });
  await refreshPreview(engine, known.conversationId);
}

/** On all devices, an edit has the service's time. */
export async function markEdited(engine: Engine, payloadJson: string, editedAt: number): Promise<void> {
  const { type, target, text } = parseMessagePayload(payloadJson) ?? {};
  if (type !== "edit" || !target) return;
  await changeMessage(engine, target, (message) => (message.text === text ? { ...message, editedAt } : null));
}

/** Far enough that the next messages, too, find behind them what is still to be sent. */
const BEHIND = 1000;

/**
 * What is still on its way will come after a message that the service has, whatever this machine's clock says. All of it
 * moves together, the last one first: in no moment does one stand before another that was written earlier.
 */
export async function keepUnsentBehind(
  engine: Engine,
  { id: taken, conversationId, sortTs }: Pick<LocalMessage, "id" | "conversationId" | "sortTs">,
): Promise<void> {
  const isUnsent = ({ id, status, serverTs }: LocalMessage) =>
    status === "SENDING" && serverTs === null && id !== taken;
  const unsent = await engine.store.findMessages(isUnsent, Number.POSITIVE_INFINITY, conversationId);
  const oldest = unsent.at(-1);
  if (!oldest || oldest.sortTs > sortTs) return;
  const more = sortTs + BEHIND - oldest.sortTs;
  for (const { id } of unsent) {
    await changeMessage(engine, id, (message) =>
      isUnsent(message) ? { ...message, sortTs: message.sortTs + more } : null,
    );
  }
}

export async function markFailed(engine: Engine, messageId: string, errorText: string): Promise<void> {
  await changeMessage(engine, messageId, (message) => ({ ...message, status: "FAILED", errorText }));
}
