/**
 * Hands the service what only this browser and the account's backup hold: messages from the time before the service kept
 * them itself. That is done once on each browser, and then the old database is emptied.
 */
import * as v from "valibot";
import { HISTORY_LIMITS } from "../../../contract/messages/history-limits";
import { type SentPayload, serializeMessagePayload } from "../../../contract/messages/message-payload";
import { integer, isJsonObject, record } from "../../../contract/reading/record";
import { ApiError } from "../api/api";
import { saveDraft } from "../engine/drafts";
import type { Engine } from "../engine/engine";
import { payloadOfMessage } from "../engine/messages/compose";
import { fetchHistory } from "../engine/messages/history";
import { keepWaiting, noteUnsent } from "../engine/messages/keep-waiting";
import { isPassing } from "../engine/messages/receive";
import { compareMessages, type LocalMessage } from "../messages/local-message";
import { restoreMessage, StoredMessage, storeMessage } from "../messages/stored-message";
import { answerOf, completionOf } from "../storage/database";
import { clearMediaCache } from "../storage/media-cache";
import { knownBackup } from "./read-backup";

const IMPORTED_KEY = "legacy.imported";
const OLD_STORES = ["messages", "conversations", "outbox", "pins", "held", "pendingControls"];

const ImportAnswer = record({ added: integer, skipped: integer });

/**
 * Answers how many messages and changes the service hadn't had. A failure leaves the rest to the next start. The backup
 * is read by then.
 */
export async function importLegacyMessages(engine: Engine): Promise<number> {
  const { store } = engine;
  const reached = await store.getValue(IMPORTED_KEY);
  if (reached === true) return 0;
  const old = (await readOld(engine, "messages")).flatMap(readMessage);
  const messages = new Map([...(await backupToSend(engine)), ...old].map((message) => [message.id, message]));
  const added = await send(engine, [...messages.values()], typeof reached === "number" ? reached : null);
  if (engine.live.aborted) return added;
  await keepUnsent(engine, old);
  await emptyOldDatabase(engine);
  await clearMediaCache();
  await store.setValue(IMPORTED_KEY, true);
  return added;
}

/** The newest go first: whoever finds the oldest one at the service knows that it has all of them. */
async function backupToSend(engine: Engine): Promise<LocalMessage[]> {
  const { conversations } = engine.state.get();
  const sent = [...knownBackup(engine).messages.values()].filter(
    (message) => isSent(message) && Object.hasOwn(conversations, message.conversationId),
  );
  const [oldest] = sent.sort(compareMessages);
  return oldest && !(await hasMessage(engine, oldest)) ? sent : [];
}

async function hasMessage(engine: Engine, { id, conversationId }: LocalMessage): Promise<boolean> {
  try {
    await fetchHistory(engine, conversationId, { around: id });
    return true;
  } catch (error) {
    if (error instanceof ApiError && isPassing(error)) throw error;
    return false;
  }
}

function readOld({ store }: Engine, name: string): Promise<unknown[]> {
  return answerOf(store.legacy.transaction(name).objectStore(name).getAll());
}

/** The old records have the form of today's, but nothing has checked them yet. */
function readMessage(old: unknown): LocalMessage[] {
  if (!isJsonObject(old)) return [];
  const stored = v.safeParse(StoredMessage, storeMessage(old as unknown as LocalMessage));
  const message = stored.success ? restoreMessage(stored.output) : null;
  return message ? [message] : [];
}

/** `reached` is the server time down to which an earlier start has sent them. */
async function send(
  engine: Engine,
  messages: readonly LocalMessage[],
  reached: number | null,
): Promise<number> {
  const items = messages
    .filter(isSent)
    .sort((one, other) => timeOf(other) - timeOf(one))
    .filter((message) => reached === null || timeOf(message) <= reached)
    .flatMap(importItems);
  let added = 0;
  for (let start = 0; start < items.length && !engine.live.aborted; start += HISTORY_LIMITS.items) {
    const batch = items.slice(start, start + HISTORY_LIMITS.items);
    const body = { items: batch };
    added += (await engine.api.json("POST", "/v2/messages/import", ImportAnswer, { body })).added;
    await engine.store.setValue(IMPORTED_KEY, batch.at(-1)?.serverTs);
  }
  return added;
}

function timeOf({ serverTs, sortTs }: LocalMessage): number {
  return serverTs ?? sortTs;
}

/** What never reached anybody must not look as if it had. */
function isSent({ kind, deleted, serverTs, outgoing }: LocalMessage): boolean {
  return kind === "text" && !deleted && (serverTs !== null || !outgoing);
}

interface ImportItem {
  id: string;
  conversationId: string;
  senderUserId: string;
  cls: "message" | "control";
  payload: unknown;
  sentAt: number;
  serverTs: number;
}

/** The message, and what others have made of it. */
export function importItems(message: LocalMessage): ImportItem[] {
  const { id, conversationId, senderUserId, reactions, rich, pinned } = message;
  const serverTs = timeOf(message);
  const base = { conversationId, sentAt: message.sentAt || serverTs, serverTs };
  const change = (suffix: string, userId: string, payload: SentPayload): ImportItem => ({
    ...base,
    id: `${id.slice(0, 40)}-${suffix}`.slice(0, 64),
    senderUserId: userId,
    cls: "control",
    payload: plain({ ...payload, target: id }),
  });
  const reacted = Object.entries(reactions).flatMap(([emoji, users]) =>
    users.map((userId) => ({ emoji, userId })),
  );
  const votes = Object.entries(rich?.votes ?? {});
  const items: ImportItem[] = [
    { ...base, id, senderUserId, cls: "message", payload: plain(payloadOfMessage(message)) },
    ...reacted.map(({ emoji, userId }, number) =>
      change(`r${number}`, userId, { type: "reaction", emoji, add: true }),
    ),
    ...votes.map(([userId, choices], number) =>
      change(`v${number}`, userId, { type: "vote", choices, anonymous: rich?.votePrivacy?.[userId] }),
    ),
    ...(rich?.pollClosed ? [change("c", senderUserId, { type: "poll_close" })] : []),
    ...(pinned ? [change("p", senderUserId, { type: "pin", pinned: true })] : []),
  ];
  return items.filter((item) => /^[A-Za-z0-9_-]{8,64}$/.test(item.id));
}

function plain(payload: SentPayload): unknown {
  return JSON.parse(serializeMessagePayload(payload));
}

/** Messages that were never sent, and drafts, exist nowhere else. Whether to send them now is the user's to say. */
async function keepUnsent(engine: Engine, old: readonly LocalMessage[]): Promise<void> {
  for (const message of old) {
    if (!message.outgoing || message.serverTs !== null || message.deleted) continue;
    const failed = { ...message, status: "FAILED", errorText: "Couldn't send this message" } as const;
    if (await engine.store.insertMessageIfAbsent(failed)) noteUnsent(engine, message.id);
  }
  await keepWaiting(engine);
  for (const summary of await readOld(engine, "conversations")) {
    if (!isJsonObject(summary) || typeof summary.id !== "string" || typeof summary.draft !== "string")
      continue;
    const hasDraft = (await engine.store.conversation(summary.id))?.draft;
    if (summary.draft && !hasDraft) await saveDraft(engine, summary.id, summary.draft);
  }
}

async function emptyOldDatabase({ store }: Engine): Promise<void> {
  const keys = await answerOf(store.legacy.transaction("kv").objectStore("kv").getAllKeys());
  // What this version keeps on the disk, it also finds there.
  const known = await Promise.all(keys.map((key) => store.getValue(String(key))));
  const transaction = store.legacy.transaction([...OLD_STORES, "kv"], "readwrite");
  for (const name of OLD_STORES) transaction.objectStore(name).clear();
  for (const [index, key] of keys.entries()) {
    if (known[index] === undefined) transaction.objectStore("kv").delete(key);
  }
  await completionOf(transaction);
}
