/** The files of a message, and the viewer that they open in. */
import { useCallback, useState } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { MessageAttachments } from "../../media/views/message-attachments";
import { OpenAttachmentContext } from "../../media/views/viewer-context";
import { ConversationViewer } from "../panels/gallery/conversation-viewer";
import type { Speaker } from "../timeline/speakers";
import { useMessagePlace } from "./message-place";
import { MessageStatus } from "./message-status";
import { QUICK_REACTIONS } from "./reactions/quick-reactions";

const NONE: readonly string[] = [];

interface MessageFilesProps {
  message: LocalMessage;
  speaker: Speaker;
}

export function MessageFiles({ message, speaker }: MessageFilesProps) {
  const { rights } = useMessagePlace();
  const [openId, setOpenId] = useState<string | null>(null);
  const open = useCallback(({ id }: { id: string }) => setOpenId(id), []);
  if (message.attachments.length === 0) return null;
  return (
    <OpenAttachmentContext value={open}>
      {message.text ? (
        <MessageAttachments files={message.attachments} />
      ) : (
        <div className="message-special">
          <div>
            <MessageAttachments files={message.attachments} />
          </div>
          <MessageStatus message={message} />
        </div>
      )}
      {openId && (
        <ConversationViewer
          message={message}
          speakerName={speaker.name}
          openId={openId}
          quick={rights.addReactions ? QUICK_REACTIONS : NONE}
          onMove={setOpenId}
          onClose={() => setOpenId(null)}
        />
      )}
    </OpenAttachmentContext>
  );
}
