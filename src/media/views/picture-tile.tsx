/** The preview of a picture or a video in the place that it takes. It loads near the window only, and moves nothing. */
import { ImageOff, Image as PictureIcon } from "lucide-react";
import { useState } from "react";
import { usePreferences } from "../../application/preferences/prefs";
import type { AttachmentRef } from "../attachment-ref";
import { isVideoAttachment, mayLoadItself } from "./attachment-kinds";
import { useAttachmentUrl } from "./use-attachment-url";
import { useInView } from "./use-in-view";
import "./picture-tile.css";

export interface PicturePreview {
  /** The id of the file itself. */
  fileId: string;
  /** The ref of the element whose place decides. */
  place: ReturnType<typeof useInView>["place"];
  url: string | null;
  /** Nothing will come by itself. */
  isWaiting: boolean;
  error: string | null;
  /** The browser can't draw it. */
  refuse: () => void;
}

const UNDRAWABLE = "This browser cannot preview this image. Download the original.";

/** `asked` loads a picture that doesn't load itself. */
export function usePicturePreview(file: AttachmentRef, asked = false): PicturePreview {
  const { autoLoadPhotos } = usePreferences();
  const { isNear, place } = useInView();
  const [refused, setRefused] = useState<string | null>(null);
  const shown: AttachmentRef = file.thumbnail ?? file;
  // A video without a preview would have to come whole for its first frame.
  const hasPicture = file.thumbnail !== undefined || !isVideoAttachment(file);
  const mayLoad = hasPicture && (asked || mayLoadItself(file, autoLoadPhotos));
  const { url, error } = useAttachmentUrl(shown, isNear && mayLoad);
  return {
    fileId: file.id,
    place,
    url,
    isWaiting: !mayLoad,
    error: error ?? (refused === shown.id ? UNDRAWABLE : null),
    refuse: () => setRefused(shown.id),
  };
}

/** What stands in the place until the picture is there, and the picture. */
export function PreviewPicture({ preview, name }: { preview: PicturePreview; name: string }) {
  const { fileId, url, isWaiting, error, refuse } = preview;
  if (error) return <ImageOff className="picture-tile-mark" size={24} aria-label={error} />;
  if (isWaiting) return <PictureIcon className="picture-tile-mark" size={24} aria-hidden />;
  if (!url)
    return <span className="skeleton picture-tile-picture" role="img" aria-label={`Loading ${name}`} />;
  return (
    <img
      className="picture-tile-picture"
      data-file={fileId}
      src={url}
      alt={name}
      decoding="async"
      draggable={false}
      onError={refuse}
    />
  );
}
