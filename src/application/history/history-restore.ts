/**
 * Brings back what the account's devices have backed up, so that threads, files and searches know of more than what has
 * been opened since the start.
 */

import { type Engine, engineMemory } from "../engine/engine";
import { replayPending } from "../engine/messages/apply-payload";
import { changeMessage } from "../engine/messages/message-status";
import {
  currentPreview,
  publishSummaries,
  storeSummaryChange,
} from "../engine/reading/conversation-summaries";
import type { LocalMessage } from "../messages/local-message";
import { backedUp, historyCursor, readBackup } from "./read-backup";

/** A start reads so much of what the last one knew. Older messages come from the service, when somebody asks for them. */
const READ_AGAIN = 2000;

export interface RestoreProgress {
  restored: number;
  unreadable: number;
}

const memory = engineMemory(() => ({ isRead: false }));

/** Fails when the service can't give the backup. */
export async function restoreHistory(
  engine: Engine,
  onProgress: (progress: RestoreProgress) => void,
): Promise<void> {
  const progress = { restored: 0, unreadable: 0 };
  const touched = new Set<string>();
  const cursor = await historyCursor(engine);
  const start = memory(engine).isRead ? cursor : Math.max(0, cursor - READ_AGAIN);
  for await (const { messages, unreadable } of readBackup(engine, start)) {
    for (const message of messages) {
      if (!(await mergeMessage(engine, message))) continue;
      progress.restored += 1;
      touched.add(message.conversationId);
    }
    progress.unreadable += unreadable;
    onProgress({ ...progress });
  }
  memory(engine).isRead = true;
  await refreshPreviews(engine, touched);
}

/** Answers whether the backup knew more than this device. */
async function mergeMessage(engine: Engine, message: LocalMessage): Promise<boolean> {
  const { id, conversationId } = message;
  const copy = asSaid(message);
  if (await engine.store.insertMessageIfAbsent(copy)) {
    backedUp(engine).set(id, copy);
    await replayPending(engine, conversationId, id);
    return true;
  }
  const changed = await changeMessage(engine, id, (local) => laterVersion(local, message));
  const local = changed ?? (await engine.store.message(id));
  // Otherwise it is the backup that has something to learn.
  if (local && !laterVersion(message, local)) backedUp(engine).set(id, local);
  return changed !== null;
}

/**
 * Without what others have made of it since. The service tells that with its pages, and the backup may be behind: a
 * reaction that was taken back meanwhile would stay for good.
 */
function asSaid(message: LocalMessage): LocalMessage {
  const { votes, votePrivacy, pollClosed, ...rich } = message.rich ?? {};
  return {
    ...message,
    reactions: {},
    pinned: false,
    readBy: [],
    deliveredTo: [],
    rich: Object.keys(rich).length > 0 ? rich : null,
  };
}

function laterVersion(local: LocalMessage, message: LocalMessage): LocalMessage | null {
  if (local.deleted) return null;
  if (message.deleted) return { ...local, deleted: true, text: "", attachments: [], rich: null };
  const { text, editedAt, rich } = message;
  return (editedAt ?? 0) > (local.editedAt ?? 0) ? { ...local, text, editedAt, rich } : null;
}

async function refreshPreviews(engine: Engine, conversationIds: Iterable<string>): Promise<void> {
  // A backup also holds what was said in places that the user has left.
  const ids = [...conversationIds].filter((id) => engine.state.get().conversations[id]);
  for (const id of ids) await storeSummaryChange(engine, id, (summary) => currentPreview(engine, summary));
  await publishSummaries(engine, ids);
}
