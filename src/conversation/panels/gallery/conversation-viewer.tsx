/** The viewer over all pictures and videos of a conversation that are loaded, with what was said about each. */
import { react } from "../../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../../application/messages/local-message";
import { hasReacted } from "../../../application/messages/message-changes";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { MediaViewer } from "../../../media/views/open-viewer";
import { type AttachmentMessage, AttachmentMessageContext } from "../../../media/views/viewer-context";
import { collectConversationMedia } from "./gallery-items";

interface ConversationViewerProps {
  /** The one from which it was opened, as it is now. */
  message: LocalMessage;
  /** Who wrote it, as the timeline names them. */
  speakerName: string;
  /** The id of the file that is shown. */
  openId: string;
  /** The emoji that are offered; none where the user may not react. */
  quick: readonly string[];
  onMove: (id: string) => void;
  onClose: () => void;
}

const NO_MESSAGES: readonly LocalMessage[] = [];

export function ConversationViewer(props: ConversationViewerProps) {
  const { message, speakerName, openId, quick, onMove, onClose } = props;
  const loaded = useAppState((state) => state.messages[message.conversationId]?.items) ?? NO_MESSAGES;
  const messages = loaded.some(({ id }) => id === message.id) ? loaded : [...loaded, message];
  const items = collectConversationMedia(messages).media.toSorted((one, other) => one.at - other.at);
  const at = items.findIndex(({ ref }) => ref.id === openId);
  const shown = messages.find(({ id }) => id === items[at]?.messageId);
  const isOther = shown !== undefined && shown.id !== message.id;
  const about = useAbout(shown ?? message, isOther ? null : speakerName, quick);
  return (
    <AttachmentMessageContext value={about}>
      <MediaViewer
        items={items.map(({ ref }) => ref)}
        at={at}
        onMove={(next) => onMove(items[next]?.ref.id ?? openId)}
        onClose={onClose}
      />
    </AttachmentMessageContext>
  );
}

function useAbout(message: LocalMessage, name: string | null, quick: readonly string[]): AttachmentMessage {
  const engine = useEngine();
  const { senderUserId, outgoing, text } = message;
  const sender = useAppState(({ users, me }) => (outgoing ? me : users[senderUserId])?.displayName);
  const { userId } = engine.device;
  return {
    sender: name ?? sender ?? "Member",
    at: message.sortTs,
    text,
    quick,
    reacted: quick.filter((emoji) => hasReacted(message, userId, emoji)),
    onReact: quick.length > 0 ? (emoji) => void react(engine, message, emoji) : null,
  };
}
