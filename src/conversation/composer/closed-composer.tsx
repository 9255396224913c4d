/** The foot of a place where nobody can write any more: why, and what somebody was just going to send there. */
import { Copy, Download, FileText, X } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { useLeaveGuard } from "../../application/navigation/page-hold";
import { useEngine } from "../../application/state/engine-context";
import { copyAndTell } from "../../application/ui/clipboard";
import { WordsField } from "../../application/ui/forms/words-field";
import { useMessageBox } from "../../application/ui/keys/message-boxes";
import { offerFile } from "../../application/ui/offer-file";
import { formatByteSize } from "../../i18n/numbers";
import { useText } from "../../i18n/text";
import { AttachmentButton, AttachmentRow } from "../../media/views/attachment-row";
import { voiceMessageFileName } from "../../media/voice/voice-rules";
import { draftKey } from "./files/attachment-drafts";
import { usePickedFiles } from "./files/picked-files";
import { TransferList } from "./files/transfer-list";
import { useVoiceDraft } from "./voice-drafts";
import { RecordedBar } from "./voice-recorder-bar";
import { useWriting } from "./writing";
import "./composer.css";
import "./closed-composer.css";

interface ClosedComposerProps {
  conversationId: string;
  threadRoot?: string;
  /** Says why. */
  children?: ReactNode;
}

export function ClosedComposer({ conversationId, threadRoot, children }: ClosedComposerProps) {
  const { text } = useWriting(conversationId, threadRoot);
  const foot = useRef<HTMLDivElement>(null);
  useMessageBox(foot, { conversationId, threadRoot: threadRoot ?? null });
  return (
    <div ref={foot} className="composer" tabIndex={-1}>
      {/* Files that were on their way when it closed still tell what has become of them. */}
      <TransferList conversationId={conversationId} />
      {text.trim() !== "" && <UnsentWords text={text} />}
      {!threadRoot && <UnsentRecording conversationId={conversationId} />}
      <UnsentFiles place={threadRoot ?? conversationId} />
      {children}
    </div>
  );
}

export function UnsentWords({ text }: { text: string }) {
  const engine = useEngine();
  const copy = useText()("common_copy");
  return (
    <div className="composer-box closed-composer-words">
      <p className="faint">You were writing this. It hasn't been sent.</p>
      <div className="composer-row">
        <WordsField
          className="composer-field"
          aria-label="What you were writing"
          dir="auto"
          rows={1}
          readOnly
          value={text}
          onValue={() => {}}
        />
        <button
          type="button"
          className="icon-button"
          aria-label={copy}
          title={copy}
          onClick={() => void copyAndTell(engine, text, "Text copied.")}
        >
          <Copy size={18} aria-hidden />
        </button>
      </div>
    </div>
  );
}

function UnsentRecording({ conversationId }: { conversationId: string }) {
  const { draft, keep } = useVoiceDraft(conversationId);
  // Of a conversation that is gone, this place is the last to know it.
  useLeaveGuard(draft !== null);
  if (!draft) return null;
  const { blob, mime } = draft.recording;
  return (
    <div className="composer-box closed-composer-words">
      <p className="faint">You recorded this. It hasn't been sent.</p>
      <RecordedBar {...draft} onDelete={() => keep(null)}>
        <button
          type="button"
          className="icon-button"
          aria-label="Save voice message"
          title="Save"
          onClick={() => offerFile(blob, voiceMessageFileName(mime, Date.now()))}
        >
          <Download size={18} aria-hidden />
        </button>
      </RecordedBar>
    </div>
  );
}

/** Some of them are nowhere else, such as a picture that was pasted. */
function UnsentFiles({ place }: { place: string }) {
  const { files, remove } = usePickedFiles(place, false);
  useLeaveGuard(files.length > 0);
  if (files.length === 0) return null;
  return (
    <div className="composer-box closed-composer-words">
      <p className="faint">You were going to send this. It hasn't been sent.</p>
      <div className="closed-composer-files">
        {files.map((file, index) => (
          <AttachmentRow key={draftKey(files, index)} label={file.name}>
            <AttachmentButton
              label={`Save ${file.name}`}
              icon={<FileText size={20} aria-hidden />}
              title={file.name}
              detail={formatByteSize(file.size)}
              action={<Download size={18} aria-hidden />}
              onClick={() => offerFile(file, file.name)}
            />
            <button
              type="button"
              className="icon-button"
              aria-label={`Remove ${file.name}`}
              onClick={() => remove([file])}
            >
              <X size={18} aria-hidden />
            </button>
          </AttachmentRow>
        ))}
      </div>
    </div>
  );
}
