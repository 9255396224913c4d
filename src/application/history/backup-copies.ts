/**
 * What the account's backup tells of messages that this device hasn't got from the service, and what this device has from
 * before somebody was blocked. People may have changed or deleted them since, and not all are still to be seen, so nobody
 * sees such a copy before the service was asked for the message as it is now.
 */
import { ApiError } from "../api/api";
import { type Engine, engineMemory } from "../engine/engine";
import { forgetMessages } from "../engine/messages/forgetting";
import { fetchHistory } from "../engine/messages/history";
import { isPassing } from "../engine/messages/receive";
import { holdOwnChange } from "../engine/messages/refused-change";
import { publishSummaries } from "../engine/reading/conversation-summaries";
import { readingPlace } from "../engine/reading/reading-place";
import { recount } from "../engine/reading/summary-sync";
import { compareMessages, isKeptByService, type LocalMessage } from "../messages/local-message";
import { raised, withChangedThread } from "../state/state-changes";
import { MessageTable } from "../storage/message-table";

const ASKED_AT_ONCE = 4;
const COPIED_AT_ONCE = 10_000;

export const backupCopies = engineMemory(({ store }) => {
  const copies = new MessageTable();
  store.onMessagesWritten((ids) => {
    // What the service only mentions comes without its pin.
    for (const id of ids) if (!copies.get(id)?.pinned) copies.remove(id);
  });
  return copies;
});

/**
 * The user may see more, or less, of the messages on this device from now on, so they count no more than those of the backup.
 * What the service doesn't keep stays as it is.
 */
export async function doubtMessages(engine: Engine): Promise<void> {
  const doubted = await forgetMessages(engine, isKeptByService);
  // What the user has changed meanwhile still counts once they are here again.
  for (const change of await engine.store.outbox()) await holdOwnChange(engine, change);
  await publishSummaries(engine, Object.keys(engine.state.get().local));
  void recount(engine);
  void takeCopies(engine, doubted);
}

async function takeCopies(engine: Engine, messages: readonly LocalMessage[]): Promise<void> {
  const copies = backupCopies(engine);
  for (const [index, message] of messages.entries()) {
    if (!message.deleted) copies.put(message);
    // There may be very many, and the user has just come back.
    if (index % COPIED_AT_ONCE === COPIED_AT_ONCE - 1) await new Promise((resolve) => setTimeout(resolve));
  }
  const { conversationId } = readingPlace(engine);
  engine.state.update((state) => {
    const next = { ...state, messagesRev: state.messagesRev + 1, threadRev: state.threadRev + 1 };
    if (conversationId === null) return next;
    const collectionRevs = raised(next.collectionRevs, conversationId);
    return { ...withChangedThread(next, conversationId), collectionRevs };
  });
}

/** Newest first, from the conversations that the user is in. */
export async function findMessages(
  engine: Engine,
  matches: (message: LocalMessage) => boolean,
  limit: number,
  conversationId?: string,
): Promise<LocalMessage[]> {
  const { conversations } = engine.state.get();
  const isWanted = (copy: LocalMessage) => Object.hasOwn(conversations, copy.conversationId) && matches(copy);
  for (;;) {
    const known = await engine.store.findMessages(matches, limit, conversationId);
    const copies = backupCopies(engine).newest(isWanted, limit, conversationId);
    const found = [...known, ...copies].sort((one, other) => compareMessages(other, one)).slice(0, limit);
    if (await askFor(engine, found)) continue;
    // Offline, a copy counts where the device has nothing better.
    const ids = new Set(await engine.store.messageIds());
    return found.filter((message) => known.includes(message) || !ids.has(message.id));
  }
}

export async function findMessage(engine: Engine, id: string): Promise<LocalMessage | null> {
  const copy = backupCopies(engine).get(id);
  if (copy) await askFor(engine, [copy]);
  return (await engine.store.message(id)) ?? backupCopies(engine).get(id) ?? null;
}

/** Answers whether the service had something to say about these messages that wasn't known before. */
export async function askFor(engine: Engine, messages: readonly LocalMessage[]): Promise<boolean> {
  const copies = backupCopies(engine);
  const waiting = messages.filter(({ id }) => copies.get(id));
  const hasCopies = waiting.length > 0;
  let isReachable = true;
  const work = async () => {
    for (let copy = waiting.shift(); copy && isReachable; copy = waiting.shift()) {
      // One page also tells of the messages around.
      if (copies.get(copy.id)) isReachable = await ask(engine, copy);
    }
  };
  await Promise.all(Array.from({ length: ASKED_AT_ONCE }, work));
  return hasCopies && isReachable;
}

/** False when the service can't be asked now. */
async function ask(engine: Engine, { id, conversationId }: LocalMessage): Promise<boolean> {
  try {
    await fetchHistory(engine, conversationId, { around: id });
  } catch (error) {
    if (error instanceof ApiError && isPassing(error)) return false;
  }
  // What the service doesn't have, or doesn't show to this user, isn't there any more.
  backupCopies(engine).remove(id);
  return true;
}
