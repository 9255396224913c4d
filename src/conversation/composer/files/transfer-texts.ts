/** How far a message's files are, in words and percent. */
import type { TransferFile, TransferJob } from "../../../media/transfers/transfer-job";

const KIB = 1024;
const MIB = 1024 * KIB;

function formatTransferSize(bytes: number): string {
  return bytes >= MIB ? `${(bytes / MIB).toFixed(1)} MB` : `${Math.ceil(bytes / KIB)} KB`;
}

export function transferTitle({ files }: Pick<TransferJob, "files">): string {
  return files.length === 1 ? (files[0]?.name ?? "") : `${files.length} files`;
}

function percentOf({ done, total }: Pick<TransferFile, "done" | "total">): number {
  return total > 0 ? Math.min(100, Math.floor((100 * done) / total)) : 0;
}

/** Of all files; only what has reached the service counts. */
export function overallPercent(files: readonly TransferFile[]): number {
  const total = files.reduce((sum, { size }) => sum + size, 0);
  const sent = files.reduce((sum, file) => {
    if (file.phase === "done" || file.originalUploaded) return sum + file.size;
    const share = file.phase === "uploading" && file.total > 0 ? file.done / file.total : 0;
    return sum + file.size * Math.min(1, share);
  }, 0);
  return total > 0 ? Math.floor((100 * sent) / total) : 0;
}

export function transferStatus({ status, error, files }: TransferJob): string {
  switch (status) {
    case "sent":
      return "Ready · message queued";
    case "cancelled":
      return "Cancelled";
    case "failed":
      return error ?? "Couldn't send";
    case "interrupted":
      return error ?? "Interrupted: continue where it stopped";
    case "running": {
      const file =
        files.find(({ phase }) => phase === "preparing") ??
        files.find(({ phase }) => phase !== "done") ??
        files.at(-1);
      return file ? runningStatus(file) : "";
    }
  }
}

function runningStatus(file: TransferFile): string {
  const { phase, done, total, speedBps, remainingSeconds } = file;
  if (phase === "preparing") {
    return file.type.startsWith("video/") ? `Optimizing video… ${percentOf(file)}%` : "Preparing uploads…";
  }
  if (phase === "previewing") return "Preparing preview…";
  if (phase === "encrypting") return `Encrypting… ${percentOf(file)}%`;
  if (phase !== "uploading") return "Waiting…";
  const parts = [
    `Uploading… ${percentOf(file)}%`,
    `${formatTransferSize(done)} of ${formatTransferSize(total)}`,
    speedBps !== null && `${formatTransferSize(speedBps)}/s`,
    speedBps !== null && remainingSeconds !== null && `about ${Math.ceil(remainingSeconds)}s left`,
  ];
  return parts.filter(Boolean).join(" · ");
}

const PHASES: Readonly<Record<TransferFile["phase"], string>> = {
  waiting: "Queued",
  preparing: "Preparing",
  previewing: "Preparing preview",
  encrypting: "Encrypting",
  uploading: "Uploading",
  done: "Ready",
  failed: "Failed",
  cancelled: "Cancelled",
};

/** For one file among several. */
export function transferFileStatus(file: TransferFile): string {
  const { phase, size } = file;
  const isCounted = phase === "encrypting" || phase === "uploading";
  return `${PHASES[phase]}${isCounted ? ` ${percentOf(file)}%` : ""} · ${formatTransferSize(size)}`;
}
