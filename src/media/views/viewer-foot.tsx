/** Below a picture in the viewer: where it stands among the others, and what was said about it. */
import { Play } from "lucide-react";
import { useContext, useEffect, useRef } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { safeAttachmentName } from "../file-names";
import { isVideoAttachment, mayLoadItself } from "./attachment-kinds";
import { PreviewPicture, usePicturePreview } from "./picture-tile";
import { AttachmentMessageContext } from "./viewer-context";

/** On each side of the one that is shown. */
const NEIGHBOURS = 3;

interface ViewerFootProps {
  items: readonly AttachmentRef[];
  /**
   * Counts from 0 within `items`; the line at the bottom shows it plus one.
   */
  at: number;
  name: string;
  onMove: (at: number) => void;
}

/**
 * Draws a window of the items rather than all of them, so a long list mounts few thumbnails.
 * Moving is left to the parent, which gets an index into the whole list.
 */
export function ViewerFoot({ items, at, name, onMove }: ViewerFootProps) {
  // At 5 of 20 items this is 2, and the slice takes 2 to 8, seven in all. At 1 it is held at 0,
  // since a negative start would make `slice` count from the end; an end beyond the list is cut
  // off by `slice` itself. `index` counts within the window, so `first` is added to it again
  // below.
  const first = Math.max(0, at - NEIGHBOURS);
  const neighbours = items.slice(first, at + NEIGHBOURS + 1);
  return (
    <footer className="media-viewer-foot">
      <Caption />
      {items.length > 1 && (
        <fieldset className="media-viewer-strip" aria-label={`${items.length} photos and videos`}>
          {neighbours.map((file, index) => (
            <ViewerThumb
              key={file.id}
              file={file}
              isCurrent={first + index === at}
              onOpen={() => onMove(first + index)}
            />
          ))}
        </fieldset>
      )}
      <p className="media-viewer-place">
        <bdi>
          {at + 1} / {items.length}
        </bdi>{" "}
        · <bdi>{name}</bdi>
      </p>
    </footer>
  );
}

/**
 * Without a message around the viewer there is nothing to say. Text and reactions are independent:
 * either can be missing. A pressed emoji calls `onReact` just as an unpressed one does, so adding
 * or removing is decided there.
 */
function Caption() {
  const message = useContext(AttachmentMessageContext);
  if (!message) return null;
  const { text, quick, reacted, onReact } = message;
  return (
    <>
      {text && (
        <p className="media-viewer-caption" dir="auto">
          {text}
        </p>
      )}
      {onReact && quick.length > 0 && (
        <fieldset className="media-viewer-reactions" aria-label="React">
          {quick.map((emoji) => (
            <button
              key={emoji}
              type="button"
              className="icon-button"
              aria-label={`React ${emoji}`}
              aria-pressed={reacted.includes(emoji)}
              onClick={() => onReact(emoji)}
            >
              {emoji}
            </button>
          ))}
        </fieldset>
      )}
    </>
  );
}

interface ViewerThumbProps {
  file: AttachmentRef;
  isCurrent: boolean;
  onOpen: () => void;
}

function ViewerThumb({ file, isCurrent, onOpen }: ViewerThumbProps) {
  // The current file passes `true` in place of the user's setting, so its preview can load even
  // with automatic loading turned off. Neighbours get `false` and follow the setting.
  const preview = usePicturePreview(file, isCurrent && mayLoadItself(file, true));
  const button = useRef<HTMLButtonElement>(null);
  const isVideo = isVideoAttachment(file);
  const name = safeAttachmentName(file.name);
  // Keeps the current thumbnail in the middle of the strip as the user moves on. "nearest" avoids
  // scrolling up or down when it is already in sight.
  useEffect(() => {
    if (isCurrent) button.current?.scrollIntoView({ block: "nearest", inline: "center" });
  }, [isCurrent]);
  // The picture gets an empty name because the button's label already says it; otherwise it would
  // be read twice.
  return (
    <button
      ref={button}
      type="button"
      className="media-viewer-thumb"
      aria-label={`${isVideo ? "Video" : "Photo"}: ${name}`}
      aria-current={isCurrent || undefined}
      onClick={onOpen}
    >
      <span ref={preview.place} className="media-viewer-thumb-picture">
        <PreviewPicture preview={preview} name="" />
      </span>
      {isVideo && <Play className="media-viewer-thumb-mark" size={14} aria-hidden />}
    </button>
  );
}
