/** A file as a name, a kind and a size. Pressing it saves the file, and tells how far that is. */
import { CircleAlert, Download, FileText, Mic, X } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { formatByteSize } from "../../i18n/numbers";
import { isRiskyFileName, safeAttachmentName } from "../file-names";
import { saveAttachment } from "../transfers/save-attachment";
import type { TransferProgress } from "../transfers/transfer-rules";
import { fileKindLabel, isVoiceMessageAttachment } from "./attachment-kinds";
import { AttachmentButton, AttachmentRow } from "./attachment-row";

interface FileAttachmentProps {
  file: AttachmentRef;
  /** Why the file isn't shown as what it is. */
  error?: string | null;
}

/**
 * The row has three looks: at rest with kind and size, saving with a bar and a cancel button, and
 * troubled with a note. The note is held back while a download runs, so a second try doesn't show
 * the old problem beside its progress.
 */
export function FileAttachment({ file, error = null }: FileAttachmentProps) {
  const { saving, failure, save, cancel } = useSaving(file);
  const isVoice = isVoiceMessageAttachment(file);
  const fileName = safeAttachmentName(file.name);
  const name = isVoice ? "Voice message" : fileName;
  // The user's own failed download outranks the reason that was passed in. Only that failure is
  // announced as an alert, because it happens after a press; the other is there from the start.
  const problem = failure ?? error;
  const Icon = problem ? CircleAlert : isVoice ? Mic : FileText;
  const detail = saving ? savingText(saving) : `${fileKindLabel(fileName)} · ${formatByteSize(file.size)}`;
  return (
    <AttachmentRow
      note={
        <>
          {saving && (
            <progress
              className="progress"
              aria-label={`Download ${name}: ${percentOf(saving)}%`}
              value={percentOf(saving)}
              max={100}
            />
          )}
          {problem && !saving && (
            <p className="attachment-row-note failed" role={failure ? "alert" : undefined}>
              {problem}
            </p>
          )}
          {isRiskyFileName(file.name) && (
            <p className="attachment-row-note warning">Open only if you trust the sender.</p>
          )}
        </>
      }
    >
      <AttachmentButton
        label={`Download ${name}, ${formatByteSize(file.size)}`}
        icon={<Icon size={20} aria-hidden />}
        title={name}
        detail={detail}
        action={!saving && <Download size={18} aria-hidden />}
        disabled={saving !== null}
        onClick={save}
      />
      {saving && (
        <button
          type="button"
          className="icon-button"
          aria-label={`Cancel downloading ${name}`}
          onClick={cancel}
        >
          <X size={18} aria-hidden />
        </button>
      )}
    </AttachmentRow>
  );
}

/** Before the first report nothing is known but that it has begun. */
type Saving = TransferProgress | "starting";

/**
 * A whole number from 0 to 100. An empty total gives 0 instead of a division by zero, and rounding
 * down keeps 100 for the real end: 999 of 1000 bytes is 99.
 */
function percentOf(saving: Saving): number {
  if (saving === "starting" || saving.total === 0) return 0;
  return Math.min(100, Math.floor((100 * saving.done) / saving.total));
}

function savingText(saving: Saving): string {
  if (saving === "starting") return "Starting download…";
  return `${saving.phase === "decrypting" ? "Verifying" : "Downloading"} · ${percentOf(saving)}%`;
}

/**
 * Holds one download at a time for one row. Progress reports go straight into the state, and the
 * end of the download, whichever way it comes, puts the row back to rest.
 */
function useSaving(file: AttachmentRef) {
  const engine = useEngine();
  const [saving, setSaving] = useState<Saving | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  // A ref and not state, because a second press may come before the next render and has to see at
  // once that a download is running.
  const running = useRef<AbortController>(null);
  // A row that leaves the page takes its download with it.
  useEffect(() => () => running.current?.abort(), []);

  const run = async () => {
    if (running.current) return;
    const controller = new AbortController();
    running.current = controller;
    setSaving("starting");
    setFailure(null);
    try {
      await saveAttachment(engine, file, { signal: controller.signal, onProgress: setSaving });
    } catch (error) {
      // Whoever closes the system's dialog has thought better of it.
      const isOwnWish =
        controller.signal.aborted || (error instanceof DOMException && error.name === "AbortError");
      // A wish to stop leaves no message, whether it came through the cancel button, through the
      // row's removal or as an AbortError from the dialog.
      if (!isOwnWish) setFailure(errorMessageOr(error, "Couldn't download this file. Try again."));
    } finally {
      // Without this the guard at the top would refuse each later press.
      running.current = null;
      setSaving(null);
    }
  };
  // Cancelling only sends the signal; the row shows progress until the save has really settled and
  // the cleanup above has run.
  return { saving, failure, save: () => void run(), cancel: () => running.current?.abort() };
}
