/**
 * Sends messages with files in the background: the files of one message after another, those of two messages at a time.
 * An interrupted one can go on where it stopped, as long as this page lives.
 */
import { holdPageFor } from "../../application/account/account-hold";
import { beginBusy } from "../../application/busy";
import { type Engine, type EngineArea, engineMemory } from "../../application/engine/engine";
import { showNotSent, tellNotSent } from "../../application/engine/messages/not-sent";
import { restoreUnsentTexts } from "../../application/engine/unsent-texts";
import type { AppState } from "../../application/state/app-state";
import { Listeners } from "../../application/state/listeners";
import { discardLeftCiphertexts } from "./ciphertext-store";
import { checkFiles, maxAttachmentBytes, type OutgoingFile } from "./outgoing-file";
import { PreparationError, prepareFiles } from "./prepare-files";
import { sendTransfer } from "./send-transfer";
import { TRANSFER_PREFIX, Transfer, type TransferEnd } from "./transfer";
import type { TransferJob } from "./transfer-job";
import { TransferKeys } from "./transfer-keys";
import { type MessagePlace, type StoredTransfer, transferId, unprepared } from "./transfer-record";
import { AttachmentError } from "./transfer-rules";
import { Turns } from "./turns";
import { discardUpload } from "./upload-api";

const JOBS_AT_ONCE = 2;
const SENT_SHOWN_MS = 1500;
const PROGRESS_EVERY_MS = 150;

/** The one of this account, which also finds what was interrupted. */
export const getTransferManager = engineMemory((engine) => new TransferManager(engine));

/** Looks for interrupted transfers as soon as the account is live. */
export const TRANSFERS: EngineArea = {
  open: restoreUnsentTexts,
  goLive: (engine) => void getTransferManager(engine),
  refreshed: (engine) => getTransferManager(engine).resumeCutOff(),
};

export class TransferManager {
  private readonly transfers = new Map<string, Transfer>();
  private readonly keys: TransferKeys;
  private readonly listeners = new Listeners();
  private jobs: readonly TransferJob[] = [];
  private nextNews: ReturnType<typeof setTimeout> | undefined;
  private readonly sending = new Turns(JOBS_AT_ONCE);
  private readonly loaded: Promise<void>;

  constructor(private readonly engine: Engine) {
    this.keys = new TransferKeys(engine.store);
    this.loaded = this.load();
    holdPageFor(engine, ({ conversations }) => this.isHolding(conversations));
  }

  /** What waits for the connection or for its user is nowhere else. What runs says so by itself. */
  private isHolding(conversations: AppState["conversations"]): boolean {
    return [...this.transfers.values()].some(
      (transfer) =>
        canGoOn(transfer) &&
        transfer.record.conversationId in conversations &&
        transfer.sources.some(Boolean),
    );
  }

  readonly subscribe = this.listeners.subscribe;

  /** The oldest first. Without a conversation it is the same list until something changes. */
  readonly list = (conversationId?: string): readonly TransferJob[] =>
    conversationId === undefined
      ? this.jobs
      : this.jobs.filter((job) => job.conversationId === conversationId);

  private async load(): Promise<void> {
    await discardLeftCiphertexts();
    for (const { value } of await this.engine.store.valuesWithPrefix(TRANSFER_PREFIX)) {
      this.add(value as StoredTransfer, []); // it never left this page's memory
    }
    this.tell();
  }

  private add(record: StoredTransfer, sources: readonly Blob[], onEnd?: Transfer["onEnd"]): Transfer {
    const transfer = new Transfer(this.engine.store, record, sources, this.changed, onEnd);
    this.transfers.set(record.id, transfer);
    return transfer;
  }

  /**
   * Answers the job's id. The same files for the same message are one job, however often they are sent. `onEnd` hears
   * whether the message has gone out or the user has called it off.
   */
  async start(
    conversationId: string,
    files: readonly OutgoingFile[],
    caption: string,
    place: MessagePlace = {},
    onEnd?: Transfer["onEnd"],
  ): Promise<string> {
    if (files.some(({ size, source }) => size !== source.size)) {
      throw new AttachmentError("The selected file size changed. Choose the file again.");
    }
    checkFiles(files, maxAttachmentBytes(this.engine), "this server accepts per file");
    await this.loaded;
    const id = await transferId(conversationId, files, caption, place);
    const known = this.transfers.get(id);
    if (known?.job.status === "running") {
      onEnd?.("sent");
      return id;
    }
    known?.onEnd("sent");
    const record: StoredTransfer =
      known && canGoOn(known)
        ? unprepared(known.record)
        : {
            id,
            conversationId,
            caption,
            createdAt: Date.now(),
            messageId: crypto.randomUUID(),
            ...place,
            files: files.map(({ source, ...facts }) => facts),
          };
    const sources = files.map(({ source }) => source);
    void this.run(this.add(record, sources, onEnd));
    return id;
  }

  /** Goes on with an interrupted or failed job, with the files that the user had to choose again. */
  resume(id: string, chosen: readonly File[] = []): void {
    const transfer = this.transfers.get(id);
    if (!transfer || !canGoOn(transfer)) return;
    transfer.choose(chosen);
    void this.run(transfer);
  }

  /** The service is there again. The user may have turned to something else, and texts don't wait for them either. */
  resumeCutOff(): void {
    for (const { record, job, isCutOff } of [...this.transfers.values()]) {
      if (isCutOff && job.status === "failed") this.resume(record.id);
    }
  }

  cancel(id: string): void {
    const transfer = this.transfers.get(id);
    if (transfer?.job.status === "running") transfer.cancel.abort();
  }

  /** For a job that has failed or was interrupted. */
  discard(id: string): void {
    const transfer = this.transfers.get(id);
    if (!transfer || !canGoOn(transfer)) return;
    this.remove(transfer);
    void this.finish(transfer, "discarded");
  }

  /** Takes a job that isn't running off the list. */
  dismiss(id: string): void {
    const transfer = this.transfers.get(id);
    if (!transfer || transfer.job.status === "running") return;
    this.remove(transfer);
    void transfer.forget();
  }

  private async run(transfer: Transfer): Promise<void> {
    const { engine, keys } = this;
    const { live } = engine;
    transfer.begin();
    const release = beginBusy();
    const signal = AbortSignal.any([transfer.cancel.signal, live]);
    try {
      await transfer.save();
      await prepareFiles(transfer, signal);
      await this.sending.run(signal, () => sendTransfer({ engine, keys, transfer, signal }));
      await this.finish(transfer, "sent");
    } catch (error) {
      if (transfer.cancel.signal.aborted) await this.finish(transfer, "cancelled");
      // The account has stopped; once it is live again the user can go on.
      else if (live.aborted) transfer.show({ status: "interrupted" });
      else if (error instanceof PreparationError) await this.giveBack(transfer, error.message);
      else this.fail(transfer, error);
    } finally {
      release();
    }
  }

  /** Without a connection it goes on by itself; anything else waits for its user, who may be elsewhere. */
  private fail(transfer: Transfer, error: unknown): void {
    transfer.fail(error);
    const { conversationId } = transfer.record;
    const place = { conversationId, threadRootId: null, messageId: null };
    if (!transfer.isCutOff) tellNotSent(this.engine, place, transfer.job.error ?? "");
  }

  /** Another try would end the same way: it is the user's again, who may send it as it is. */
  private async giveBack(transfer: Transfer, reason: string): Promise<void> {
    await this.finish(transfer, "cancelled");
    this.remove(transfer);
    this.engine.notice("error", reason);
  }

  private async finish(transfer: Transfer, outcome: TransferEnd): Promise<void> {
    await transfer.forget();
    transfer.end(outcome);
    if (outcome === "sent") {
      setTimeout(() => this.remove(transfer), SENT_SHOWN_MS);
      return;
    }
    const uploads = transfer.record.files.flatMap(({ checkpoint, thumbnail }) => [
      checkpoint,
      thumbnail?.checkpoint,
    ]);
    for (const upload of uploads) {
      if (upload?.route === "direct") await discardUpload(this.engine, upload.uploadId);
    }
  }

  /** Unless the same files are on their way again. */
  private remove(transfer: Transfer): void {
    const { id } = transfer.record;
    if (this.transfers.get(id) !== transfer) return;
    this.transfers.delete(id);
    this.tell();
  }

  private readonly changed = (isProgress: boolean): void => {
    if (isProgress) this.nextNews ??= setTimeout(() => this.tell(), PROGRESS_EVERY_MS);
    else this.tell();
  };

  private tell(): void {
    clearTimeout(this.nextNews);
    this.nextNews = undefined;
    const jobs = [...this.transfers.values()].map(({ job }) => job);
    const waiting = [...this.transfers.values()].filter(
      (transfer) => canGoOn(transfer) && !transfer.isCutOff,
    );
    const ids = waiting.map(({ record }) => record.conversationId);
    showNotSent(this.engine, "files", ids);
    this.jobs = jobs.sort((one, other) => one.createdAt - other.createdAt);
    this.listeners.tell();
  }
}

function canGoOn({ job }: Transfer): boolean {
  return job.status === "interrupted" || job.status === "failed";
}
