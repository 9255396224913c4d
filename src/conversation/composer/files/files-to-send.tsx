/** The files that wait to be sent with the text, and whether they go out as they are. */
import { useId } from "react";
import { AttachmentDraftList } from "./attachment-drafts";
import type { PickedFiles } from "./picked-files";

interface FilesToSendProps {
  picked: PickedFiles;
}

export function FilesToSend({ picked }: FilesToSendProps) {
  const { files } = picked;
  const canBeSmaller = ({ type }: File) => type.startsWith("image/") || type.startsWith("video/");
  if (files.length === 0) return null;
  return (
    <div className="composer-files">
      <AttachmentDraftList
        files={files}
        onRemove={(index) => {
          const file = files[index];
          if (file) picked.remove([file]);
        }}
      />
      {files.some(canBeSmaller) && <QualityChoice picked={picked} />}
    </div>
  );
}

function QualityChoice({ picked: { quality, setQuality } }: FilesToSendProps) {
  const hint = useId();
  const isOriginal = quality === "original";
  return (
    <div className="composer-quality">
      <label className="check">
        <input
          type="checkbox"
          aria-describedby={hint}
          checked={isOriginal}
          onChange={({ target }) => setQuality(target.checked ? "original" : "auto")}
        />
        Original file
      </label>
      <p id={hint} className="field-hint">
        {isOriginal
          ? "Send unchanged files, including any saved location metadata."
          : "Photos and videos are optimized automatically. Animations and already efficient files keep their quality."}
      </p>
    </div>
  );
}
