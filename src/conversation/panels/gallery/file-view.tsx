/** A file of the conversation with whom it came from, as the details and the dialog for saving several show it. */
import type { ReactNode } from "react";
import { useAppState } from "../../../application/state/engine-context";
import { useMemberDisplayIn } from "../../../community/members/member-display";
import { formatDayLabel } from "../../../i18n/dates";
import { Attachment } from "../../../media/views/message-attachments";
import type { GalleryFile } from "./gallery-items";
import "./file-view.css";

type Sender = Pick<GalleryFile, "outgoing" | "senderUserId">;

export function useSenderNames(conversationId: string): (sender: Sender) => string {
  const users = useAppState((state) => state.users);
  const { nicknames } = useMemberDisplayIn(conversationId);
  return ({ outgoing, senderUserId }) =>
    outgoing ? "You" : (nicknames.get(senderUserId) ?? users[senderUserId]?.displayName ?? "Unknown");
}

interface FileViewProps {
  item: GalleryFile;
  /** What can be done with it from there. */
  children?: ReactNode;
}

export function FileView({ item, children }: FileViewProps) {
  const name = useSenderNames(item.conversationId)(item);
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
