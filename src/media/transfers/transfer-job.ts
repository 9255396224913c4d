/** What screens see of files on their way into a message. Records are replaced, never changed in place. */
import type { StoredTransfer } from "./transfer-record";

export interface TransferJob {
  id: string;
  conversationId: string;
  /** The message's text. */
  caption: string;
  createdAt: number;
  status: "running" | "interrupted" | "failed" | "cancelled" | "sent";
  error: string | null;
  files: readonly TransferFile[];
}

export interface TransferFile {
  name: string;
  type: string;
  size: number;
  lastModified: number;
  phase:
    | "waiting"
    | "preparing"
    | "encrypting"
    | "uploading"
    | "previewing"
    | "done"
    | "failed"
    | "cancelled";
  /** Bytes of the present phase. */
  done: number;
  total: number;
  /** The user has to choose the file again. */
  needsFile: boolean;
  /** Only its preview is missing. */
  originalUploaded: boolean;
  speedBps: number | null;
  remainingSeconds: number | null;
}

export function jobOf({ id, conversationId, caption, createdAt, files }: StoredTransfer): TransferJob {
  return {
    id,
    conversationId,
    caption,
    createdAt,
    status: "interrupted",
    error: null,
    files: files.map(({ name, type, size, lastModified, sealed, attachmentId }) => ({
      name,
      type,
      size,
      lastModified,
      phase: attachmentId ? "done" : sealed ? "uploading" : "waiting",
      done: 0,
      total: size,
      needsFile: !attachmentId && !sealed,
      originalUploaded: attachmentId !== undefined,
      speedBps: null,
      remainingSeconds: null,
    })),
  };
}
