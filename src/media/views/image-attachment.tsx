/** A photo in a message. A click opens it in the viewer. */
import { Image as PictureIcon } from "lucide-react";
import type { CSSProperties } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { formatByteSize } from "../../i18n/numbers";
import { safeAttachmentName } from "../file-names";
import { formatPixels, pictureBox } from "./attachment-kinds";
import { AttachmentButton, AttachmentRow } from "./attachment-row";
import { FileAttachment } from "./file-attachment";
import { useMediaViewer } from "./open-viewer";
import { PreviewPicture, usePicturePreview } from "./picture-tile";

/**
 * Shows one of three things: a plain file row when the preview failed, a button when the picture
 * waits to be asked for, or else the tile. Both hooks run before the first return, since React
 * needs them in the same order at each render.
 */
export function ImageAttachment({ file }: { file: AttachmentRef }) {
  const preview = usePicturePreview(file);
  const viewer = useMediaViewer(file);
  const name = safeAttachmentName(file.name);
  if (preview.error) return <FileAttachment file={file} error={preview.error} />;
  if (preview.isWaiting) {
    const { hugeSize } = preview;
    // The pixel size is named only for a huge picture; otherwise the filter drops the empty entry,
    // so that no separator is left hanging.
    const size = [formatByteSize(file.size), hugeSize && formatPixels(hugeSize)].filter(Boolean).join(" · ");
    return (
      <AttachmentRow>
        <AttachmentButton
          label={`Load photo ${name}, ${size}`}
          icon={<PictureIcon size={20} aria-hidden />}
          title={hugeSize ? "Very large photo" : "Photo"}
          detail={`${size} · click to load`}
          onClick={preview.ask}
        />
      </AttachmentRow>
    );
  }
  return (
    <span className="picture-tile" style={tileStyle(file)}>
      <button
        ref={preview.place}
        type="button"
        className="picture-tile-open"
        aria-label={`Open image ${name}`}
        onClick={viewer.open}
      >
        <PreviewPicture preview={preview} name={name} />
      </button>
      {viewer.own}
    </span>
  );
}

export function tileStyle(file: AttachmentRef): CSSProperties {
  const { width, height } = pictureBox(file);
  // A missing size counts as 0 and so ends in "scale-down". For a box of 300 by 200, a photo of
  // 1200 by 800 gets "cover", while one of 100 by 80 keeps its own size.
  const { w = 0, h = 0 } = file;
  const style = {
    "--picture-width": `${width}px`,
    "--picture-shape": `${width} / ${height}`,
    // In a place that was guessed nothing is cut off, and a small picture isn't blown up.
    "--picture-fit": w >= width && h >= height ? "cover" : "scale-down",
  };
  // The cast is needed because React's style type doesn't know custom properties.
  return style as CSSProperties;
}
