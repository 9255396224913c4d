/** What all transfers of files share: how they tell their progress, how they fail, and when they try again. */
import { ApiError } from "../../application/api/api";
import { ReadableError } from "../../application/readable-error";

export interface TransferProgress {
  phase: "hashing" | "uploading" | "downloading" | "decrypting";
  /** Bytes of the sealed file. */
  done: number;
  total: number;
}

export class UploadCancelled extends ReadableError {
  override readonly name = "UploadCancelled";

  constructor() {
    super("Upload cancelled.");
  }
}

export function throwIfUploadCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw new UploadCancelled();
}

/** A file that can't be sent, received or opened. */
export class AttachmentError extends ReadableError {
  override readonly name = "AttachmentError";
}

/** The same request may succeed later; only storage that is full stays full. */
export function isRetryableTransferError(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 408 || (error.isTransient && error.status !== 507));
}

/** Also when the desktop host answers in the service's place. */
export function isUnreachable(error: unknown): boolean {
  return error instanceof ApiError && error.isUnreachable;
}

const NO_ROOM: ReadonlySet<string> = new Set(["quota_exceeded", "upload_limit", "storage_full", "too_large"]);

/** The service has no room for what was to be stored. */
export function isOutOfRoom(error: unknown): boolean {
  return error instanceof ApiError && NO_ROOM.has(error.code);
}

export const TRANSFER_ATTEMPTS = 4;

/** One second after the first failure, then twice as long each time. It ends early when the signal aborts. */
export function backOff(failures: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal?.removeEventListener("abort", end);
      resolve();
    };
    const timer = setTimeout(end, 1000 * 2 ** (failures - 1));
    signal?.addEventListener("abort", end);
    if (signal?.aborted) end();
  });
}
