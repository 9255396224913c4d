/** The files of a message before and after it is sent, by their names. The area of files has richer lists to put here. */
import { RotateCcw, X } from "lucide-react";
import { useSyncExternalStore } from "react";
import { useEngine } from "../../application/state/engine-context";
import { formatByteSize } from "../../i18n/numbers";
import type { TransferJob } from "../../media/transfer-job";
import { getTransferManager } from "../../media/transfer-manager";

interface PlainDraftListProps {
  files: readonly File[];
  disabled: boolean;
  onRemove: (index: number) => void;
}

export function PlainDraftList({ files, disabled, onRemove }: PlainDraftListProps) {
  return (
    <ul className="composer-plain-files" aria-label="Files to send">
      {files.map((file, index) => (
        // The same file may be there twice.
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows keep nothing of their own
        <li key={index}>
          <span className="list-row-name" dir="auto">
            {file.name}
          </span>
          <small>{formatByteSize(file.size)}</small>
          <button
            type="button"
            className="icon-button"
            aria-label={`Remove ${file.name}`}
            disabled={disabled}
            onClick={() => onRemove(index)}
          >
            <X size={16} aria-hidden />
          </button>
        </li>
      ))}
    </ul>
  );
}

export function PlainTransferList({ conversationId }: { conversationId: string }) {
  const transfers = getTransferManager(useEngine());
  const jobs = useSyncExternalStore(transfers.subscribe, () => transfers.list());
  const shown = jobs.filter((job) => job.conversationId === conversationId);
  if (shown.length === 0) return null;
  return (
    <ul className="composer-plain-files" aria-label="Files being sent">
      {shown.map((job) => {
        const { id, status, files } = job;
        const title = files.map(({ name }) => name).join(", ");
        const hasEnded = status !== "running";
        const mayGoOn = hasEnded && status !== "cancelled" && !files.some(({ needsFile }) => needsFile);
        return (
          <li key={id}>
            <span className="list-row-name" dir="auto">
              {title}
            </span>
            <small role="status">{statusText(job)}</small>
            {mayGoOn && status !== "sent" && (
              <button
                type="button"
                className="icon-button"
                aria-label={`Send ${title} again`}
                onClick={() => transfers.resume(id)}
              >
                <RotateCcw size={16} aria-hidden />
              </button>
            )}
            <button
              type="button"
              className="icon-button"
              aria-label={`${hasEnded ? "Dismiss" : "Cancel"} ${title}`}
              onClick={() => (hasEnded ? transfers.dismiss(id) : transfers.cancel(id))}
            >
              <X size={16} aria-hidden />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

function statusText({ status, error, files }: TransferJob): string {
  if (status === "sent") return "Ready · message queued";
  if (status !== "running") return error ?? (status === "cancelled" ? "Cancelled" : "Couldn't send");
  const sum = (of: (file: TransferJob["files"][number]) => number) =>
    files.reduce((whole, file) => whole + of(file), 0);
  const done = sum(({ phase, size, done: part, total }) => {
    if (phase === "done") return size;
    return phase === "uploading" && total > 0 ? (size * part) / total : 0;
  });
  return `Uploading… ${Math.floor(
    (100 * done) /
      Math.max(
        1,
        sum(({ size }) => size),
      ),
  )}%`;
}
