/** Entries that stand in for messages which this device can't show, so that nobody misses that something was said. */
import type { QueueItem } from "../../../../contract/messages/message-records";
import type { LocalMessage } from "../../messages/local-message";
import { newerVersionRecord, undecryptableRecord } from "../../messages/received-messages";
import type { Engine } from "../engine";
import { bumpSummary } from "../reading/conversation-summaries";
import { viewedConversation } from "../reading/reading-place";
import { show } from "./message-status";

/**
 * Unlike an undecryptable message, this one also moves the conversation's summary. It counts as
 * unread unless the user sent it or is viewing that conversation.
 */
export async function recordUnsupported(engine: Engine, item: QueueItem, reason: string): Promise<void> {
  const message = newerVersionRecord(item, reason);
  // A repeated delivery stops here, so the summary isn't bumped twice for one message.
  if (!(await insertPlaceholder(engine, item, message))) return;
  const isOwn = item.senderUserId === engine.device.userId;
  await bumpSummary(engine, message, {
    unread: !isOwn && viewedConversation(engine) !== item.conversationId,
  });
}

export async function recordUndecryptable(engine: Engine, item: QueueItem, reason: string): Promise<void> {
  await insertPlaceholder(engine, item, undecryptableRecord(item, reason));
}

/**
 * Answers whether a new entry was made. Controls get none, since they only change other messages.
 */
async function insertPlaceholder(engine: Engine, item: QueueItem, message: LocalMessage): Promise<boolean> {
  if (item.payload.cls === "control") return false;
  // Inserting only if absent keeps a message that is already stored from being overwritten by its
  // placeholder.
  const isNew = await engine.store.insertMessageIfAbsent(message);
  if (isNew) show(engine, message);
  return isNew;
}
