/** A file of the conversation with whom it came from, as the details and the dialog for saving several show it. */
import type { ReactNode } from "react";
import type { AppState } from "../../../application/state/app-state";
import { useAppState } from "../../../application/state/engine-context";
import { formatDayLabel } from "../../../i18n/dates";
import { Attachment } from "../../../media/views/message-attachments";
import type { GalleryFile } from "./gallery-items";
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
      <Attachment file={item.ref} />
      <small>
        <span dir="auto">{name}</span> · <time>{formatDayLabel(item.at)}</time>
        {children}
      </small>
    </div>
  );
}
