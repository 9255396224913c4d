/** What people have pinned in a conversation, so that everyone finds it. */
import { PinOff } from "lucide-react";
import { setPinned } from "../../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../../application/messages/local-message";
import { quotedWords } from "../../../application/messages/message-preview";
import { useEngine } from "../../../application/state/engine-context";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { pluralize } from "../../../i18n/pluralize";
import { useText } from "../../../i18n/text";
import { MessageLink } from "../message-link";
import { useMessageRights } from "../message-rights";
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { useShowMessage } from "../use-show-message";
import { CollectionControls, RefreshButton } from "./collection-controls";
import { useMessageCollection } from "./use-message-collection";

export function PinnedPanel({ conversation, onClose }: PanelProps) {
  const engine = useEngine();
  const text = useText();
  const { moderate } = useMessageRights(conversation);
  const collection = useMessageCollection({ conversationId: conversation.id, kind: "pins" });
  const pinned = collection.page?.messages ?? [];
  const unpin = (message: LocalMessage) => (
    <button
      type="button"
      className="icon-button"
      aria-label={text("msg_unpin")}
      title="Unpin for everyone"
      onClick={() => void setPinned(engine, message, false, moderate)}
    >
      <PinOff size={16} aria-hidden />
    </button>
  );
  return (
    <Panel
      label={text("conv_pins")}
      title="Pinned"
      subtitle={collection.page ? `${pluralize(pinned.length, "message")} on this page` : undefined}
      tools={<RefreshButton collection={collection} />}
      onClose={onClose}
    >
      <PanelBody>
        <CollectionControls collection={collection} />
        {collection.loading && !collection.page && <SkeletonRows of="people" />}
        {collection.page && pinned.length === 0 && (
          <p className="panel-note">
            Nothing is pinned here. Pin a message from its menu so everyone in the conversation can find it.
          </p>
        )}
        <PinnedMessages
          conversationId={conversation.id}
          messages={pinned}
          tool={moderate ? unpin : undefined}
        />
      </PanelBody>
    </Panel>
  );
}

interface PinnedMessagesProps {
  conversationId: string;
  /** Oldest first, shown the other way round. */
  messages: readonly LocalMessage[];
  tool?: (message: LocalMessage) => React.ReactNode;
}

export function PinnedMessages({ conversationId, messages, tool }: PinnedMessagesProps) {
  const { warning, show } = useShowMessage(conversationId);
  return (
    <>
      {warning && (
        <p className="panel-note" role="status">
          {warning}
        </p>
      )}
      <ul>
        {messages.toReversed().map((message) => (
          <MessageLink
            key={message.id}
            message={message}
            onOpen={() => void show(message.id)}
            tool={tool?.(message)}
          >
            {quotedWords(message) || (message.attachments.length > 0 ? "Attachment" : "Message")}
          </MessageLink>
        ))}
      </ul>
    </>
  );
}
