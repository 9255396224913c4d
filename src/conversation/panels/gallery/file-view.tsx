/** A file of the conversation with whom it came from, as the details and the dialog for saving several show it. */
import type { ReactNode } from "react";
import type { AppState } from "../../../application/state/app-state";
import { useAppState } from "../../../application/state/engine-context";
import { formatDayLabel } from "../../../i18n/dates";
import { formatByteSize } from "../../../i18n/numbers";
import type { AttachmentRef } from "../../../media/attachment-ref";
import { safeAttachmentName } from "../../../media/file-names";
import { type GalleryFile, isGalleryMedia } from "./gallery-items";
import { MEDIA_VIEWS } from "./media-views";
import "./file-view.css";

type Sender = Pick<GalleryFile, "outgoing" | "senderUserId">;

export function senderNameOf({ outgoing, senderUserId }: Sender, users: AppState["users"]): string {
  return outgoing ? "You" : (users[senderUserId]?.displayName ?? "Unknown");
}

interface FileViewProps {
  item: GalleryFile;
  /** What can be done with it from there. */
  children?: ReactNode;
}

export function FileView({ item, children }: FileViewProps) {
  const name = useAppState(({ users }) => senderNameOf(item, users));
  return (
    <div className="file-view">
      <Content file={item.ref} />
      <small>
        <span dir="auto">{name}</span> · <time>{formatDayLabel(item.at)}</time>
        {children}
      </small>
    </div>
  );
}

function Content({ file }: { file: AttachmentRef }) {
  if (MEDIA_VIEWS) {
    const { MediaAttachment, FileAttachment } = MEDIA_VIEWS;
    return isGalleryMedia(file) ? <MediaAttachment file={file} /> : <FileAttachment file={file} />;
  }
  return (
    <span className="two-lines">
      <strong dir="auto">{safeAttachmentName(file.name)}</strong>
      <small>{formatByteSize(file.size)}</small>
    </span>
  );
}
