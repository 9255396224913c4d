/** One message whose files are on their way: what screens see of it, what is kept of it, and the chosen files. */
import { SerialChains } from "../../application/engine/serial-chains";
import { errorMessageOr } from "../../application/readable-error";
import type { LocalStore } from "../../application/storage/local-store";
import { discardCiphertext } from "./ciphertext-store";
import { SpeedMeter } from "./speed-meter";
import { jobOf, type TransferFile, type TransferJob } from "./transfer-job";
import { FileNeededError, findSource, type StoredFile, type StoredTransfer } from "./transfer-record";
import { isUnreachable } from "./transfer-rules";

export const TRANSFER_PREFIX = "transfer:";

/** What is discarded was called off with its files; what is cancelled may still go out another time. */
export type TransferEnd = "sent" | "cancelled" | "discarded";

export class Transfer {
  job: TransferJob;
  /** Ends the present run. */
  cancel = new AbortController();
  /** It has failed for want of a connection. */
  isCutOff = false;
  private readonly writes = new SerialChains();
  private readonly meters: readonly SpeedMeter[];

  constructor(
    private readonly store: Pick<LocalStore, "setValue" | "deleteValue">,
    public record: StoredTransfer,
    /** In the order of the files. One is missing when it has to be chosen again. */
    public sources: readonly (Blob | undefined)[],
    private readonly onChange: (isProgress: boolean) => void,
    readonly onEnd: (outcome: TransferEnd) => void = () => {},
  ) {
    this.job = jobOf(record);
    this.meters = record.files.map(() => new SpeedMeter());
  }

  begin(): void {
    this.cancel = new AbortController();
    this.isCutOff = false;
    const files = jobOf(this.record).files.map((file) => ({ ...file, needsFile: false }));
    this.show({ status: "running", error: null, files });
  }

  end(outcome: TransferEnd): void {
    const status: "sent" | "cancelled" = outcome === "sent" ? outcome : "cancelled";
    const files = this.job.files.map((file) =>
      status === "cancelled" && file.phase !== "done" ? { ...file, phase: status } : file,
    );
    this.show({ status, error: null, files });
    this.onEnd(outcome);
  }

  /** The files go out one after another, so it was the first that isn't done. */
  fail(error: unknown): void {
    this.isCutOff = isUnreachable(error);
    const index = this.job.files.findIndex(({ phase }) => phase !== "done");
    const name = this.job.files[index]?.name;
    if (error instanceof FileNeededError) {
      const files = this.withFile(index, { phase: "waiting", needsFile: true });
      this.show({ status: "interrupted", error: `Choose "${name}" again to continue.`, files });
    } else {
      const files = this.withFile(index, { phase: "failed" });
      this.show({ status: "failed", error: errorMessageOr(error, "Couldn't send the files."), files });
    }
  }

  show(change: Partial<TransferJob>): void {
    this.job = { ...this.job, ...change };
    this.onChange(false);
  }

  showFile(index: number, change: Partial<TransferFile>): void {
    this.show({ files: this.withFile(index, change) });
  }

  showProgress(index: number, progress: Pick<TransferFile, "phase" | "done" | "total">): void {
    const speed = this.meters[index]?.report(progress, performance.now());
    const isNewPhase = this.job.files[index]?.phase !== progress.phase;
    this.job = { ...this.job, files: this.withFile(index, { ...progress, ...speed }) };
    this.onChange(!isNewPhase);
  }

  private withFile(index: number, change: Partial<TransferFile>): TransferFile[] {
    return this.job.files.map((file, at) => (at === index ? { ...file, ...change } : file));
  }

  /** What was chosen stands there until this has come in its place. */
  async takePrepared(index: number, file: File): Promise<void> {
    const chosen = this.record.files[index];
    const { name, type, size, lastModified } = file;
    this.sources = this.sources.with(index, file);
    this.showFile(index, { phase: "waiting", name, type, size });
    await this.keepFile(index, { name, type, size, lastModified, chosen });
  }

  /** The user has chosen files again, some of which may be those that are missing. */
  choose(given: readonly File[]): void {
    const { files } = this.record;
    const found = files.map((file) => (file.sealed ? undefined : findSource(file.chosen ?? file, given)));
    this.sources = files.map((_, index) => found[index] ?? this.sources[index]);
    // They are made smaller again.
    const chosen = files.map((file, index) => (found[index] && file.chosen) || file);
    this.record = { ...this.record, files: chosen };
  }

  async keepFile(index: number, file: StoredFile): Promise<void> {
    this.record = { ...this.record, files: this.record.files.with(index, file) };
    await this.save();
  }

  save(): Promise<void> {
    const { record } = this;
    return this.writes.run(record.id, () => this.store.setValue(TRANSFER_PREFIX + record.id, record));
  }

  /** Nothing of it can go on any more. */
  async forget(): Promise<void> {
    const { id, files } = this.record;
    this.sources = [];
    for (const { sealed, thumbnail } of files) {
      for (const part of [sealed, thumbnail?.sealed]) {
        if (part?.ciphertext) await discardCiphertext(part.ciphertext);
      }
    }
    await this.writes.run(id, () => this.store.deleteValue(TRANSFER_PREFIX + id));
  }
}
