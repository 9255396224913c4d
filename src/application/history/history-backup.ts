/**
 * Backs up messages as they come and change, a while after and many together. What can't be uploaded now waits, and the
 * state says how much does and why.
 */
import * as v from "valibot";
import type { HistoryKeys } from "../../../contract/crypto/seed-keys";
import { HISTORY_LIMITS } from "../../../contract/messages/history-limits";
import { isReferenceId } from "../../../contract/messages/references";
import { integer, record } from "../../../contract/reading/record";
import { DAY_MS } from "../../../contract/time/durations";
import { ApiError } from "../api/api";
import { path } from "../api/path";
import { SharedLoad } from "../engine/connection/shared-load";
import type { Engine } from "../engine/engine";
import type { LocalMessage } from "../messages/local-message";
import { storeMessage } from "../messages/stored-message";
import { ReadableError } from "../readable-error";
import type { HistoryState } from "../state/app-state";
import { hasServerFeature } from "../state/server-features";
import { type SealedItem, sealMessage } from "./history-items";
import { knownBackup } from "./read-backup";

const RUN_AFTER = 3000;
const FIRST_RETRY = 30_000;
const LAST_RETRY = 15 * 60_000;
/** Changes come in crowds, and each would draw the screens that show the count. */
const TELL_AFTER = 300;

/** The service keeps files so long by itself. */
const FILES_KEPT = 7 * DAY_MS;
/** There is no such file any more, or there will never be room for it. */
const FILE_REFUSALS: readonly number[] = [403, 404, 429];

const UploadAnswer = record({ seq: integer, items: integer, bytes: v.number() });

/** The messages are uploaded, but the service hasn't promised yet to keep their files. */
class KeepPendingError extends ReadableError {
  override readonly name = "KeepPendingError";

  constructor() {
    super("Waiting to keep files on the server");
  }
}

function historyBackupErrorText(error: unknown): string {
  if (error instanceof KeepPendingError) return error.message;
  if (!(error instanceof ApiError)) return "Couldn't back up this computer's chats";
  if (error.isUnreachable) return "Waiting for a connection";
  if (error.status === 429 || error.code === "history_full" || error.code === "quota_exceeded") {
    return "The server's storage for your message history is full.";
  }
  return error.code === "history_off" ? "This server doesn't keep message history." : error.message;
}

interface Upload {
  message: LocalMessage;
  item: SealedItem;
}

export class HistoryBackupUploader {
  /** The ids of messages that have changed, each with the number of its last change. */
  private readonly waiting = new Map<string, number>();
  /** By message, the files that the service is still to keep. */
  private readonly files = new Map<string, string[]>();
  private readonly uploads = new SharedLoad(() => this.upload());
  private changes = 0;
  private stopped = false;
  private retryAfter = FIRST_RETRY;
  private runTimer: ReturnType<typeof setTimeout> | undefined;
  private tellTimer: ReturnType<typeof setTimeout> | undefined;
  private stopListening = () => {};

  constructor(
    private readonly engine: Engine,
    private readonly keys: HistoryKeys,
  ) {}

  async start(): Promise<void> {
    const { store } = this.engine;
    this.stopListening = store.onMessagesWritten((ids) => this.queue(ids));
    this.queue(await store.messageIds());
    this.tell({ mode: "on" });
  }

  stop(): void {
    this.stopped = true;
    this.stopListening();
    clearTimeout(this.runTimer);
    clearTimeout(this.tellTimer);
  }

  queue(messageIds: readonly string[]): void {
    if (this.stopped || messageIds.length === 0) return;
    for (const id of messageIds) {
      this.changes += 1;
      this.waiting.set(id, this.changes);
    }
    this.tellTimer ??= setTimeout(() => this.tell({}), TELL_AFTER);
    this.runTimer ??= setTimeout(() => this.run(), RUN_AFTER);
  }

  /** Ends when everything up to now is backed up, or fails. */
  async flush(): Promise<void> {
    if (!this.stopped) await this.uploads.again();
  }

  private run(): void {
    // How it went stands in the state.
    this.uploads.join().catch(() => {});
  }

  private async upload(): Promise<void> {
    try {
      while (this.waiting.size > 0 && !this.stopped) await this.uploadBatch();
      this.retryAfter = FIRST_RETRY;
      this.endRun(undefined, null);
    } catch (error) {
      const isOff = error instanceof ApiError && error.code === "history_off";
      this.endRun(isOff ? undefined : this.retryAfter, historyBackupErrorText(error));
      this.retryAfter = Math.min(LAST_RETRY, this.retryAfter * 2);
      throw error;
    }
  }

  /** Without a time, the next change begins the next run. */
  private endRun(again: number | undefined, error: string | null): void {
    clearTimeout(this.runTimer);
    this.runTimer = undefined;
    if (this.stopped) return;
    if (again !== undefined) this.runTimer = setTimeout(() => this.run(), again);
    this.tell({ error });
  }

  private async uploadBatch(): Promise<void> {
    const batch = [...this.waiting].slice(0, HISTORY_LIMITS.items);
    const changed = await Promise.all(batch.map(([id]) => this.sealChanged(id)));
    const uploads: Upload[] = [];
    let size = 0;
    let handled = 0;
    for (const upload of changed) {
      const itemSize = upload ? sizeOf(upload.item) : 0;
      const fits = itemSize <= HISTORY_LIMITS.itemBytes;
      if (fits && uploads.length > 0 && size + itemSize > HISTORY_LIMITS.uploadBytes) break;
      handled += 1;
      if (!upload || !fits) continue;
      size += itemSize;
      uploads.push(upload);
    }
    if (uploads.length > 0) await this.send(uploads);
    await this.keepFiles();
    for (const [id, change] of batch.slice(0, handled)) {
      if (this.waiting.get(id) === change && !this.files.has(id)) this.waiting.delete(id);
    }
    if (this.files.size > 0) throw new KeepPendingError();
  }

  /** Null for what the backup has already, or shouldn't have. */
  private async sealChanged(id: string): Promise<Upload | null> {
    const message = await this.engine.store.message(id);
    if (!message || !isWorthKeeping(message)) return null;
    const before = knownBackup(this.engine).messages.get(id);
    if (before && !isNews(before, message)) return null;
    return { message, item: await sealMessage(this.keys, message) };
  }

  private async send(uploads: readonly Upload[]): Promise<void> {
    const { engine } = this;
    const known = knownBackup(engine);
    const { cursor } = known;
    const body = { items: uploads.map(({ item }) => item) };
    const answer = await engine.api.json("PUT", "/v1/history/items", UploadAnswer, { body });
    // Otherwise another device was in between, and this one hasn't seen its items.
    if (answer.seq - answer.items === cursor) known.cursor = answer.seq;
    for (const { message } of uploads) {
      known.messages.set(message.id, message);
      this.noteFiles(message);
    }
    this.tell({ lastUploadAt: Date.now() });
  }

  private noteFiles({ id, attachments, sortTs }: LocalMessage): void {
    const isOffered = hasServerFeature(this.engine.state.get(), "attachment-keep");
    if (!isOffered || sortTs < Date.now() - FILES_KEPT) return;
    const files = attachments.flatMap(({ id, thumbnail }) => [id, ...(thumbnail ? [thumbnail.id] : [])]);
    const kept = files.filter(isReferenceId);
    if (kept.length > 0) this.files.set(id, kept);
  }

  private async keepFiles(): Promise<void> {
    for (const [messageId, files] of this.files) {
      const left: string[] = [];
      for (const id of files) if (!(await this.keepFile(id))) left.push(id);
      if (left.length > 0) this.files.set(messageId, left);
      else this.files.delete(messageId);
    }
  }

  private async keepFile(id: string): Promise<boolean> {
    try {
      await this.engine.api.call("POST", path`/v1/attachments/${id}/keep`);
      return true;
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      return FILE_REFUSALS.includes(error.status);
    }
  }

  private tell(change: Partial<HistoryState["backup"]>): void {
    clearTimeout(this.tellTimer);
    this.tellTimer = undefined;
    const pending = this.waiting.size;
    this.engine.state.update((state) => {
      const backup = { ...state.history.backup, ...change, pending };
      return { ...state, history: { ...state.history, backup } };
    });
  }
}

function isWorthKeeping({ kind, status }: LocalMessage): boolean {
  return kind !== "undecryptable" && status !== "SENDING" && status !== "FAILED" && status !== "HELD";
}

/** What the service only mentions comes without what others have made of it, of which the backup knows more. */
function isNews(before: LocalMessage, message: LocalMessage): boolean {
  const content = contentOf(message);
  return content !== contentOf(before) && content !== contentOf(asSaid(before));
}

function asSaid(message: LocalMessage): LocalMessage {
  const { votes, votePrivacy, pollClosed, ...rich } = message.rich ?? {};
  const said = Object.keys(rich).length > 0 ? rich : null;
  return { ...message, reactions: {}, pinned: false, rich: said };
}

/** Who has got and read a message isn't worth an upload of its own. */
function contentOf(message: LocalMessage): string {
  const status = message.outgoing ? "SENT" : message.status;
  return JSON.stringify(storeMessage({ ...message, status, readBy: [], deliveredTo: [] }));
}

/** In bytes, of what the base64 stands for. */
function sizeOf({ body }: SealedItem): number {
  return (body.length / 4) * 3;
}
