/** The files that wait to be sent, as they look. */
import { FileText, X } from "lucide-react";
import { useEffect, useState } from "react";
import { fillsMemory } from "../../../../contract/pictures/picture-size";
import { formatByteSize } from "../../../i18n/numbers";
import { isRiskyFileName } from "../../../media/file-names";
import { isImageAttachment } from "../../../media/file-types";
import { mayTellPlace } from "../../../media/metadata/without-metadata";
import { readPictureSize } from "../../../media/picture-size";
import { formatMinutesSeconds, isVideoAttachment } from "../../../media/views/attachment-kinds";
import "./attachment-drafts.css";

interface AttachmentDraftListProps {
  files: readonly File[];
  onRemove: (index: number) => void;
}

export function AttachmentDraftList({ files, onRemove }: AttachmentDraftListProps) {
  return (
    <ul className="attachment-drafts" aria-label="Files to send">
      {files.map((file, index) => (
        <AttachmentDraft key={draftKey(files, index)} file={file} onRemove={() => onRemove(index)} />
      ))}
    </ul>
  );
}

/** The same file may be there twice. */
export function draftKey(files: readonly File[], index: number): string {
  const nameOf = (file?: File) => file && [file.name, file.size, file.lastModified].join("/");
  const name = nameOf(files[index]);
  return `${name}#${files.slice(0, index).filter((file) => nameOf(file) === name).length}`;
}

interface AttachmentDraftProps {
  file: File;
  onRemove: () => void;
}

function AttachmentDraft({ file, onRemove }: AttachmentDraftProps) {
  const { name, size, type } = file;
  const [duration, setDuration] = useState(0);
  const [hasFailed, setFailed] = useState(false);
  const url = useFileUrl(file, setFailed);
  const canPreview = url !== null && !hasFailed;
  const fail = () => setFailed(true);
  const length = Number.isFinite(duration) && duration > 0 ? ` · ${formatMinutesSeconds(duration)}` : "";
  return (
    <li>
      <div className="attachment-drafts-picture">
        {canPreview && isImageAttachment({ mime: type }) && <img src={url} alt="" onError={fail} />}
        {canPreview && isVideoAttachment({ mime: type }) && (
          // biome-ignore lint/a11y/useMediaCaption: the user's own file, as it is
          <video
            src={url}
            aria-label={`Preview ${name}`}
            controls
            playsInline
            preload="metadata"
            onLoadedMetadata={({ currentTarget }) => setDuration(currentTarget.duration)}
            onError={fail}
          />
        )}
        {!canPreview && <FileText size={28} aria-hidden />}
        <button type="button" className="icon-button" aria-label={`Remove ${name}`} onClick={onRemove}>
          <X size={16} aria-hidden />
        </button>
      </div>
      <strong dir="auto" title={name}>
        {name}
      </strong>
      <small>
        {formatByteSize(size)}
        {length}
      </small>
      {hasFailed && <small>Preview unavailable. The original can still be sent.</small>}
      {mayTellPlace(name) && <small className="warning">It may tell where it was made.</small>}
      {isRiskyFileName(name) && <small className="warning">Open only if you trust its sender.</small>}
    </li>
  );
}

/** Only for what can be shown without running anything, or filling the memory. */
function useFileUrl(file: File, onHuge: (isHuge: true) => void): string | null {
  const [url, setUrl] = useState<string | null>(null);
  useEffect(() => {
    const { type: mime } = file;
    const isPicture = isImageAttachment({ mime });
    if (!isPicture && !isVideoAttachment({ mime })) return;
    const made = URL.createObjectURL(file);
    let isWanted = true;
    const show = async () => {
      const size = isPicture ? await readPictureSize(file).catch(() => null) : null;
      if (!isWanted) return;
      if (size && fillsMemory(size)) onHuge(true);
      else setUrl(made);
    };
    void show();
    return () => {
      isWanted = false;
      URL.revokeObjectURL(made);
    };
  }, [file, onHuge]);
  return url;
}
