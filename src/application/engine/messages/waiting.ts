/** Takes up again what the last life of the page has left on the disk. */
import { parseMessagePayload } from "../../../../contract/messages/message-payload";
import { isJsonObject } from "../../../../contract/reading/record";
import type { LocalMessage } from "../../messages/local-message";
import { restorePendingChanges } from "../../preferences/workspace-prefs-documents";
import { SealedValues } from "../../storage/sealed-values";
import type { Engine, EngineArea } from "../engine";
import {
  applyReadMark,
  MARKED_UNREAD,
  publishSummaries,
  storeSummaryChange,
} from "../reading/conversation-summaries";
import { noteUnsent, showFailed, unsentMessages, type Waiting } from "./keep-waiting";
import { ownChangeBegins } from "./newest-change";
import type { OutboxRecord } from "./outbox-record";
import { holdOwnChange } from "./refused-change";
import { restoreThreads } from "./thread-memory";

async function restoreWaiting(engine: Engine): Promise<void> {
  const { store, device } = engine;
  const waiting = await new SealedValues(store, device.userId).read("waiting");
  if (!isWaiting(waiting)) return;
  restorePendingChanges(engine, waiting.preferences);
  restoreThreads(engine, waiting);
  const queued = new Set(waiting.outbox.map(({ messageId }) => messageId));
  // The page may have ended between the two writes. Its user can still send such a message again.
  const isLost = ({ id, status }: LocalMessage) => status === "SENDING" && !queued.has(id);
  const failed = { status: "FAILED", errorText: "Couldn't send this message" } as const;
  await store.putMessages(
    waiting.messages.map((message) => (isLost(message) ? { ...message, ...failed } : message)),
  );
  for (const { id } of waiting.messages) noteUnsent(engine, id);
  showFailed(engine, await unsentMessages(engine));
  for (const record of waiting.outbox) {
    // All of it is due: the time until now may have been an hour or a month.
    await store.putOutbox({ ...record, attempts: 0, nextAttemptAt: 0 });
    ownChangeBegins(engine, record);
    await holdOwnChange(engine, record);
    await applyOwnReading(engine, record);
  }
  for (const { item } of waiting.held) await store.hold(item);
  await restoreSummaries(engine, waiting);
}

/** Nor does the service know of it yet, which is about to say what is unread. */
async function applyOwnReading(engine: Engine, { conversationId, payloadJson }: OutboxRecord): Promise<void> {
  const { type, upTo, threadRoot } = parseMessagePayload(payloadJson) ?? {};
  // What was seen in a thread has been remembered with it.
  if (type === "read" && upTo !== undefined && !threadRoot) await applyReadMark(engine, conversationId, upTo);
}

async function restoreSummaries(
  engine: Engine,
  { drafts, draftDetails = {}, archived = {}, markedUnread = [] }: Waiting,
): Promise<void> {
  const changes = [
    ...Object.entries(drafts).map(([id, draft]) => ({ id, change: { draft } })),
    ...Object.entries(draftDetails).map(([id, details]) => ({ id, change: { draftDetails: details } })),
    ...Object.entries(archived).map(([id, archivedAt]) => ({ id, change: { archivedAt } })),
    ...markedUnread.map((id) => ({ id, change: MARKED_UNREAD })),
  ];
  for (const { id, change } of changes) await storeSummaryChange(engine, id, () => change);
  await publishSummaries(
    engine,
    changes.map(({ id }) => id),
  );
}

function isWaiting(value: unknown): value is Waiting {
  if (!isJsonObject(value)) return false;
  const { outbox, messages, held, drafts } = value;
  return [outbox, messages, held].every(Array.isArray) && isJsonObject(drafts);
}

export const WAITING: EngineArea = { open: restoreWaiting };
