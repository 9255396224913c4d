/**
 * What only this device has: messages and changes on their way to the service, drafts, and items that wait for the
 * user's word. It lies sealed on the disk, so that neither a quit nor a crash loses any of it.
 */
import { utf8 } from "../../crypto/bytes";
import type { LocalMessage } from "../messages/local-message";
import { parseMessagePayload } from "../messages/message-payload";
import { isJsonObject } from "../records/reading";
import { SealedValues } from "../storage/sealed-values";
import { pendingChanges, restorePendingChanges } from "../workspace-prefs-documents";
import { updateSummary } from "./conversation-summaries";
import { type Engine, type EngineArea, engineMemory } from "./engine";
import type { HeldItem } from "./held-items";
import { ownChangeBegins } from "./newest-change";
import type { OutboxRecord } from "./outbox-record";
import { SharedLoad } from "./shared-load";

interface Waiting {
  outbox: OutboxRecord[];
  /** The messages that the records are about, and those that couldn't be sent. */
  messages: LocalMessage[];
  held: HeldItem[];
  /** By conversation. */
  drafts: Record<string, string>;
  /** What the user has arranged. */
  preferences?: ReturnType<typeof pendingChanges>;
}

const saves = engineMemory((engine) => new SharedLoad(() => saveWaiting(engine)));
/** The ids of the user's messages that the service may not have. */
const unsent = engineMemory(() => new Set<string>());

export function noteUnsent(engine: Engine, messageId: string): void {
  unsent(engine).add(messageId);
}

/** Ends when the disk has everything that waits at this moment. */
export function keepWaiting(engine: Engine): Promise<void> {
  // A full disk must not keep a message from being sent: it only isn't safe from a crash before that.
  return saves(engine)
    .again()
    .catch(() => {});
}

async function saveWaiting(engine: Engine): Promise<void> {
  const { store, device } = engine;
  const waiting: Waiting = {
    outbox: await store.outbox(),
    messages: await unsentMessages(engine),
    held: await store.held(),
    preferences: pendingChanges(engine),
    drafts: Object.fromEntries(
      (await store.conversations()).flatMap(({ id, draft }) => (draft ? [[id, draft]] : [])),
    ),
  };
  const sealed = new SealedValues(store, device.userId);
  const isEmpty = Object.values(waiting).every((part) => Object.keys(part).length === 0);
  if (isEmpty) await sealed.erase("waiting");
  else await sealed.write("waiting", utf8(JSON.stringify(waiting)));
}

async function unsentMessages(engine: Engine): Promise<LocalMessage[]> {
  const messages: LocalMessage[] = [];
  for (const id of unsent(engine)) {
    const message = await engine.store.message(id);
    if (message && message.serverTs === null && !message.deleted) messages.push(message);
    else unsent(engine).delete(id);
  }
  return messages;
}

async function restoreWaiting(engine: Engine): Promise<void> {
  const { store, device } = engine;
  const waiting = await new SealedValues(store, device.userId).read("waiting");
  if (!isWaiting(waiting)) return;
  restorePendingChanges(engine, waiting.preferences);
  const queued = new Set(waiting.outbox.map(({ messageId }) => messageId));
  // The page may have ended between the two writes. Its user can still send such a message again.
  const isLost = ({ id, status }: LocalMessage) => status === "SENDING" && !queued.has(id);
  const failed = { status: "FAILED", errorText: "Couldn't send this message" } as const;
  await store.putMessages(
    waiting.messages.map((message) => (isLost(message) ? { ...message, ...failed } : message)),
  );
  for (const { id } of waiting.messages) noteUnsent(engine, id);
  for (const record of waiting.outbox) {
    // All of it is due: the time until now may have been an hour or a month.
    await store.putOutbox({ ...record, attempts: 0, nextAttemptAt: 0 });
    await restoreOwnChange(engine, record);
  }
  for (const { item } of waiting.held) await store.hold(item);
  for (const [id, draft] of Object.entries(waiting.drafts)) {
    await updateSummary(engine, id, () => ({ draft }));
  }
}

/** The user has seen their change, so it shows again when its message comes. */
async function restoreOwnChange(engine: Engine, record: OutboxRecord): Promise<void> {
  ownChangeBegins(engine, record);
  const { cls, messageId: id, conversationId, payloadJson, createdAt } = record;
  const target = cls === "control" ? parseMessagePayload(payloadJson)?.target : undefined;
  if (!target) return;
  const times = { serverTs: createdAt, receivedAt: createdAt };
  const senderUserId = engine.device.userId;
  await engine.store.holdControl({ id, conversationId, target, senderUserId, payloadJson, ...times });
}

function isWaiting(value: unknown): value is Waiting {
  if (!isJsonObject(value)) return false;
  const { outbox, messages, held, drafts } = value;
  return [outbox, messages, held].every(Array.isArray) && isJsonObject(drafts);
}

export const WAITING: EngineArea = { open: restoreWaiting };
