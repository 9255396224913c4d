/**
 * Brings back what the account's devices have backed up, so that threads, files and searches know of more than what has
 * been opened since the start.
 */
import { syncCalls } from "../engine/call-log";
import type { Engine } from "../engine/engine";
import { replayPending } from "../engine/messages/apply-payload";
import { storeAndShow } from "../engine/messages/message-status";
import {
  conversationSummary,
  currentPreview,
  publishSummaries,
  storeSummaryChange,
} from "../engine/reading/conversation-summaries";
import { isKeptByService, type LocalMessage } from "../messages/local-message";
import { askFor, backupCopies } from "./backup-copies";
import { knownBackup, readBackup } from "./read-backup";

export interface RestoreProgress {
  restored: number;
  unreadable: number;
}

/** A backup has hundreds of parts, and with each word of them everything that is shown looks whether it has changed. */
const TELL_EVERY_MS = 500;

/** Fails when the service can't give the backup. */
export async function restoreHistory(
  engine: Engine,
  onProgress: (progress: RestoreProgress) => void,
): Promise<void> {
  const progress = { restored: 0, unreadable: 0 };
  const filled = new Set<string>();
  let told = performance.now();
  for await (const { messages, unreadable } of readBackup(engine)) {
    for (const message of messages) {
      if (!(await takeCopy(engine, message))) continue;
      progress.restored += 1;
      if (!isKeptByService(message)) filled.add(message.conversationId);
    }
    progress.unreadable += unreadable;
    if (performance.now() - told < TELL_EVERY_MS) continue;
    onProgress({ ...progress });
    told = performance.now();
  }
  onProgress(progress);
  await refreshPreviews(engine, filled);
  await followChanges(engine);
  if (progress.restored > 0) engine.state.update((state) => ({ ...state, threadRev: state.threadRev + 1 }));
}

/** Answers whether the backup knew more than this device. */
async function takeCopy(engine: Engine, message: LocalMessage): Promise<boolean> {
  const { id, conversationId, deleted, pinned } = message;
  knownBackup(engine).messages.set(id, message);
  const local = await engine.store.message(id);
  if (local && (local.pinned || !pinned)) return false;
  if (isKeptByService(message)) {
    if (!deleted) backupCopies(engine).put(message);
    return true;
  }
  // Nobody else can bring it back.
  await storeAndShow(engine, message);
  await replayPending(engine, conversationId, id);
  return true;
}

/** Somebody has changed a message that only the backup tells of. Once it is here, the backup learns of the change too. */
export async function followChanges(engine: Engine): Promise<void> {
  const copies = backupCopies(engine);
  await askFor(
    engine,
    (await engine.store.awaitedMessages()).flatMap((id) => copies.get(id) ?? []),
  );
}

async function refreshPreviews(engine: Engine, conversationIds: Iterable<string>): Promise<void> {
  // A backup also holds what was said in places that the user has left.
  const ids = [...conversationIds].filter((id) => engine.state.get().conversations[id]);
  for (const id of ids) await storeSummaryChange(engine, id, (summary) => currentPreview(engine, summary));
  await publishSummaries(engine, ids);
  // How a call went, only the service can tell.
  for (const id of ids) if (await endsWithCall(engine, id)) await syncCalls(engine, id);
}

async function endsWithCall(engine: Engine, id: string): Promise<boolean> {
  const { lastMessageId } = await conversationSummary(engine, id);
  if (lastMessageId === null) return false;
  return (await engine.store.message(lastMessageId))?.kind === "call";
}
