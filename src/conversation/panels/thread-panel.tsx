/** One thread: the message that began it, the replies, and a field to add one. */
import { type ReactNode, useEffect, useEffectEvent, useMemo } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { isFollowed, setFollowed } from "../../application/engine/messages/threads";
import { setReadingThread } from "../../application/engine/reading/reading";
import { readingPlace } from "../../application/engine/reading/reading-place";
import { compareMessages } from "../../application/messages/local-message";
import { onJumpToMessage, showFirstCallIn } from "../../application/navigation/jump-to-message";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { EmptyState } from "../../application/ui/empty-state";
import { ClosedComposer } from "../composer/closed-composer";
import { ClosedNote } from "../composer/closed-note";
import { Composer } from "../composer/composer";
import { ThreadWords } from "../composer/thread-words";
import { useConversationTitle } from "../conversation-head";
import { forumPostTitle } from "../forum-posts";
import { MessagesSkeleton } from "../messages-skeleton";
import { MessageList } from "../timeline/message-list";
import { useOwnMessages } from "../timeline/use-own-messages";
import { CollectionControls, RefreshButton } from "./collections/collection-controls";
import type { CollectionContent } from "./collections/message-collection";
import { type MessageCollectionView, useMessageCollection } from "./collections/use-message-collection";
import { useMessageRights } from "./message-rights";
import { Panel } from "./panel";
import type { PanelProps } from "./panel-place";
import "./thread-panel.css";

interface ThreadPanelProps extends PanelProps {
  rootId: string;
}

export function ThreadPanel({ conversation, rootId, onClose }: ThreadPanelProps) {
  const { id, type, format } = conversation;
  const title = useConversationTitle(conversation);
  const collection = useMessageCollection({ conversationId: id, kind: "thread", rootId });
  const { page, supported, newest, loading } = collection;
  const thread = page && (page.root || supported) ? page : null;
  const whyClosed = whyClosedFor(thread, collection);
  useWayToReply(rootId, collection);
  useOwnMessages({ conversationId: id, threadRoot: rootId }, newest !== null, () => newest?.());
  const root = page?.root;
  const isPost = type === "CHANNEL" && format === "forum" && root;
  return (
    <Panel
      label="Thread"
      title={isPost ? forumPostTitle(root) || "Thread" : "Thread"}
      subtitle={type === "CHANNEL" ? `#${title}` : title}
      tools={
        <>
          <FollowButton rootId={rootId} />
          <RefreshButton collection={collection} />
        </>
      }
      onClose={onClose}
      className="thread-panel"
    >
      <ThreadWords conversationId={id} threadRoot={rootId} />
      <CollectionControls collection={collection} />
      {thread ? (
        <Thread conversation={conversation} rootId={rootId} page={thread} isNewest={newest === null} />
      ) : (
        loading && <MessagesSkeleton />
      )}
      {whyClosed ? (
        <ClosedComposer conversationId={id} threadRoot={rootId}>
          {whyClosed}
        </ClosedComposer>
      ) : (
        <Composer
          conversation={conversation}
          title={title}
          threadRoot={rootId}
          replyTo={null}
          replyName=""
          onCancelReply={nothing}
        />
      )}
    </Panel>
  );
}

/** A reply that the user is led to may stand on an older page. */
function useWayToReply(rootId: string, { page, next }: MessageCollectionView): void {
  const { store } = useEngine();
  const turnPage = useEffectEvent(async (messageId: string) => {
    const [oldest] = page?.messages ?? [];
    const reply = await store.message(messageId);
    if (oldest && reply?.threadRootId === rootId && compareMessages(reply, oldest) < 0) next?.();
  });
  useEffect(
    () =>
      onJumpToMessage((messageId) => {
        void turnPage(messageId);
        return false;
      }),
    [],
  );
}

function FollowButton({ rootId }: { rootId: string }) {
  const engine = useEngine();
  const following = useAppState(() => isFollowed(engine, rootId));
  return (
    <button
      type="button"
      className="button secondary small"
      aria-pressed={following}
      onClick={() => setFollowed(engine, rootId, !following)}
    >
      {following ? "Following" : "Follow"}
    </button>
  );
}

/** Nothing while it loads: whoever opens a thread to reply needn't wait for what was said in it. */
function whyClosedFor(
  thread: CollectionContent | null,
  { loading, error }: MessageCollectionView,
): ReactNode {
  if (thread && !thread.root && thread.messages.length === 0) {
    return (
      <ClosedNote text="You can't reply in this thread, because its first message isn't available to you." />
    );
  }
  if (thread || loading) return null;
  return (
    <EmptyState
      title={
        error
          ? "This thread couldn't be loaded. Use Refresh to try again."
          : "This thread isn't available in this computer's cached history."
      }
    />
  );
}

interface ThreadProps {
  conversation: Conversation;
  rootId: string;
  page: CollectionContent;
  isNewest: boolean;
}

function Thread({ conversation, rootId, page, isNewest }: ThreadProps) {
  const engine = useEngine();
  const rights = useMessageRights(conversation);
  const { root, messages: replies } = page;
  const items = useMemo(() => (root ? [root, ...replies].sort(compareMessages) : replies), [root, replies]);
  useEffect(() => {
    const place = readingPlace(engine);
    place.threadRoot = rootId;
    void showFirstCallIn(engine, conversation.id, rootId);
    return () => {
      place.threadRoot = null;
    };
  }, [engine, conversation.id, rootId]);
  return (
    <>
      {!root && (
        <p className="thread-panel-note" role="status">
          The first message is outside your available history. You can still read the available replies.
        </p>
      )}
      <MessageList
        conversationId={conversation.id}
        items={items}
        threadRoot={rootId}
        hasMore={false}
        onReading={(isAtLatest) => setReadingThread(engine, isAtLatest && isNewest)}
        onLoadOlder={nothing}
        rights={rights}
      />
    </>
  );
}

const nothing = async () => {};
