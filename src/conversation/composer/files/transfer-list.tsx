/** The files of a conversation that are on their way, message by message, and what can be done about them. */
import { RotateCcw, X } from "lucide-react";
import { useSyncExternalStore } from "react";
import { useEngine } from "../../../application/state/engine-context";
import { useFileChooser } from "../../../application/ui/forms/file-chooser";
import type { TransferJob } from "../../../media/transfers/transfer-job";
import { getTransferManager } from "../../../media/transfers/transfer-manager";
import { overallPercent, transferFileStatus, transferStatus, transferTitle } from "./transfer-texts";
import "./transfer-list.css";

export function TransferList({ conversationId }: { conversationId: string }) {
  const transfers = getTransferManager(useEngine());
  const jobs = useSyncExternalStore(transfers.subscribe, () => transfers.list());
  const shown = jobs.filter((job) => job.conversationId === conversationId);
  if (shown.length === 0) return null;
  return (
    <ul className="transfer-list" aria-label="Files being sent">
      {shown.map((job) => (
        <TransferRow key={job.id} job={job} />
      ))}
    </ul>
  );
}

function TransferRow({ job }: { job: TransferJob }) {
  const { status, files } = job;
  const title = transferTitle(job);
  const overall = overallPercent(files);
  const hasProblem = status === "failed" || status === "interrupted";
  return (
    <li>
      <div className="transfer-list-line">
        <span className="two-lines">
          <strong dir="auto">{title}</strong>
          <small role="status" className={hasProblem ? "failed" : undefined}>
            {transferStatus(job)}
          </small>
        </span>
        <Controls job={job} title={title} />
      </div>
      {status === "running" && (
        <progress
          className="progress"
          aria-label={`Overall upload ${title}: ${overall}%`}
          value={overall}
          max={100}
        />
      )}
      {files.length > 1 && (
        <details>
          <summary>
            {files.filter(({ phase }) => phase === "done").length} of {files.length} uploaded · {overall}%
            overall
          </summary>
          <ul>
            {files.map((file, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the files of a job keep their places
              <li key={index}>
                <span dir="auto">{file.name}</span>
                <small>{transferFileStatus(file)}</small>
              </li>
            ))}
          </ul>
        </details>
      )}
    </li>
  );
}

function Controls({ job: { id, status, files }, title }: { job: TransferJob; title: string }) {
  const transfers = getTransferManager(useEngine());
  if (status === "sent") return null;
  if (status === "running") {
    return (
      <button
        type="button"
        className="icon-button"
        aria-label={`Cancel sending ${title}`}
        title="Cancel"
        onClick={() => transfers.cancel(id)}
      >
        <X size={18} aria-hidden />
      </button>
    );
  }
  if (status === "cancelled") {
    return (
      <button type="button" className="button secondary small" onClick={() => transfers.dismiss(id)}>
        Dismiss
      </button>
    );
  }
  return (
    <>
      {files.some(({ needsFile }) => needsFile) ? (
        <FileChooser onFiles={(chosen) => transfers.resume(id, chosen)} />
      ) : (
        <button type="button" className="button secondary small" onClick={() => transfers.resume(id)}>
          <RotateCcw size={14} aria-hidden />
          {status === "failed" ? "Retry" : "Resume"}
        </button>
      )}
      <button
        type="button"
        className="icon-button"
        aria-label={`Discard ${title}`}
        title="Discard"
        onClick={() => transfers.discard(id)}
      >
        <X size={18} aria-hidden />
      </button>
    </>
  );
}

function FileChooser({ onFiles }: { onFiles: (files: File[]) => void }) {
  const chooser = useFileChooser({ multiple: true, label: "Choose file…", onFiles });
  return (
    <>
      <button type="button" className="button secondary small" onClick={chooser.open}>
        Choose file…
      </button>
      {chooser.ui}
    </>
  );
}
