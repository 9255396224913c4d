/** The preview of a picture or a video in the place that it takes. It loads near the window only, and moves nothing. */
import { ImageOff, Image as PictureIcon } from "lucide-react";
import { useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { PictureSize } from "../../../contract/pictures/picture-size";
import { usePreferences } from "../../application/preferences/prefs";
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
  /** Why it doesn't, for a picture that would fill the memory. */
  hugeSize: PictureSize | null;
  /** Loads and draws it all the same. */
  ask: () => void;
  error: string | null;
  /** The browser can't draw it. */
  refuse: () => void;
}

const UNDRAWABLE = "Vantro cannot preview this image. Download the original.";

/** `isWanted` loads a picture that doesn't load itself, unless it would fill the memory. */
export function usePicturePreview(file: AttachmentRef, isWanted = false): PicturePreview {
  const { autoLoadPhotos } = usePreferences();
  const { isNear, place } = useInView();
  const [isAsked, setAsked] = useState(false);
  const [refused, setRefused] = useState<string | null>(null);
  const shown: AttachmentRef = file.thumbnail ?? file;
  // A video without a preview would have to come whole for its first frame.
  const hasPicture = file.thumbnail !== undefined || !isVideoAttachment(file);
  const mayLoad = hasPicture && (isAsked || isWanted || mayLoadItself(file, autoLoadPhotos));
  const loaded = useAttachmentUrl(shown, isNear && mayLoad);
  const hugeSize = isAsked ? null : loaded.hugeSize;
  return {
    fileId: file.id,
    place,
    url: loaded.url,
    isWaiting: !mayLoad || hugeSize !== null,
    hugeSize,
    ask: () => setAsked(true),
    error: loaded.error ?? (refused === shown.id ? UNDRAWABLE : null),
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
