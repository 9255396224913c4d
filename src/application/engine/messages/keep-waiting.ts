/**
 * What only this device has: messages and changes on their way to the service, drafts, items that wait for the user's
 * word, the conversations that they have put away or marked as unread, and the threads that they follow and have seen. It
 * lies sealed on the disk, so that neither a quit nor a crash loses any of it.
 */
import { utf8 } from "../../../../contract/crypto/bytes";
import { parseMessagePayload } from "../../../../contract/messages/message-payload";
import type { DraftDetails } from "../../messages/draft-details";
import type { LocalMessage } from "../../messages/local-message";
import { pendingChanges } from "../../preferences/workspace-prefs-documents";
import { SealedValues } from "../../storage/sealed-values";
import { SharedLoad } from "../connection/shared-load";
import { type Engine, engineMemory } from "../engine";
import type { HeldItem } from "./held-items";
import { showNotSent } from "./not-sent";
import type { OutboxRecord } from "./outbox-record";
import { rememberedThreads } from "./thread-memory";

export interface Waiting extends Partial<ReturnType<typeof rememberedThreads>> {
  outbox: OutboxRecord[];
  /** The messages that the records are about, and those that couldn't be sent. */
  messages: LocalMessage[];
  held: HeldItem[];
  /** By conversation. */
  drafts: Record<string, string>;
  draftDetails?: Record<string, DraftDetails>;
  /** By conversation, when it was put away. */
  archived?: Record<string, number>;
  /** The conversations that the user wants to come back to. */
  markedUnread?: string[];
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
  const messages = await unsentMessages(engine);
  // Before the disk is asked, which may be full.
  showFailed(engine, messages);
  const summaries = await store.conversations();
  const waiting: Waiting = {
    outbox: await store.outbox(),
    messages,
    held: await store.held(),
    preferences: pendingChanges(engine),
    ...rememberedThreads(engine),
    drafts: Object.fromEntries(summaries.flatMap(({ id, draft }) => (draft ? [[id, draft]] : []))),
    draftDetails: Object.fromEntries(
      summaries.flatMap(({ id, draftDetails }) => (draftDetails ? [[id, draftDetails]] : [])),
    ),
    archived: Object.fromEntries(
      summaries.flatMap(({ id, archivedAt }) => (archivedAt ? [[id, archivedAt]] : [])),
    ),
    markedUnread: summaries.flatMap(({ id, isMarkedUnread }) => (isMarkedUnread ? [id] : [])),
  };
  const sealed = new SealedValues(store, device.userId);
  const isEmpty = Object.values(waiting).every((part) => Object.keys(part).length === 0);
  if (isEmpty) await sealed.erase("waiting");
  else await sealed.write("waiting", utf8(JSON.stringify(waiting)));
}

export function showFailed(engine: Engine, messages: readonly LocalMessage[]): void {
  const failed = messages.filter(({ status }) => status === "FAILED");
  const ids = failed.map(({ conversationId }) => conversationId);
  showNotSent(engine, "messages", ids);
}

/** The types of the user's edits and deletions that the service doesn't have yet. */
export async function unsentChanges({ store }: Engine): Promise<string[]> {
  const changes = (await store.outbox()).filter(({ visible }) => !visible);
  const types = changes.map(({ payloadJson }) => parseMessagePayload(payloadJson)?.type);
  return types.filter((type) => type === "edit" || type === "delete");
}

/** They are on this device alone. */
export async function unsentMessages(engine: Engine): Promise<LocalMessage[]> {
  const messages: LocalMessage[] = [];
  for (const id of unsent(engine)) {
    const message = await engine.store.message(id);
    if (message && message.serverTs === null && !message.deleted) messages.push(message);
    else unsent(engine).delete(id);
  }
  return messages;
}
