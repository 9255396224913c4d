/** One thread: the message that began it, the replies, and a field to add one. */
import { useEffect, useEffectEvent, useMemo, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { isFollowed, setFollowed } from "../../application/engine/messages/threads";
import { seeThread, setReadingThread } from "../../application/engine/reading/reading";
import { readingPlace } from "../../application/engine/reading/reading-place";
import { openCalls } from "../../application/engine/reading/thread-calls";
import { compareMessages } from "../../application/messages/local-message";
import { onJumpToMessage } from "../../application/navigation/jump-to-message";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { EmptyState } from "../../application/ui/empty-state";
import { Coming } from "../../application/ui/keys/coming";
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
  const collection = useWayToCall(
    rootId,
    useMessageCollection({ conversationId: id, kind: "thread", rootId }),
  );
  const { page, supported } = collection;
  const [wasShown, setShown] = useState(false);
  if (page && !wasShown) setShown(true);
  useWayToReply(rootId, collection);
  const { newest } = collection;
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
      {page && (page.root || supported) ? (
        <Thread
          conversation={conversation}
          title={title}
          rootId={rootId}
          page={page}
          isNewest={newest === null}
        />
      ) : (
        <NoThread conversationId={id} rootId={rootId} collection={collection} isNew={!wasShown} />
      )}
    </Panel>
  );
}

/** The reply that calls the user may stand on an older page: nothing else counts as seen on the way there. */
function useWayToCall(rootId: string, collection: MessageCollectionView): MessageCollectionView {
  const { page, next } = collection;
  const engine = useEngine();
  const [call, setCall] = useState(() => openCalls(engine).findLast((open) => open.rootId === rootId));
  const [oldest] = page?.messages ?? [];
  const isOnWay = call !== undefined && oldest !== undefined && call.at < oldest.sortTs && next !== null;
  useEffect(() => {
    if (isOnWay) next?.();
    else if (page) setCall(undefined);
  }, [isOnWay, next, page]);
  return isOnWay ? { ...collection, page: null, loading: true } : collection;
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

const isReplying = (focused: Element) => focused.matches(".thread-panel .composer-field");

interface NoThreadProps {
  conversationId: string;
  rootId: string;
  collection: MessageCollectionView;
  /** Later, whoever turns the pages isn't writing. */
  isNew: boolean;
}

function NoThread({ conversationId, rootId, collection: { loading, error }, isNew }: NoThreadProps) {
  if (loading) {
    return (
      <>
        {isNew && <Coming isThere={isReplying} />}
        <MessagesSkeleton />
      </>
    );
  }
  return (
    <ClosedComposer conversationId={conversationId} threadRoot={rootId}>
      <EmptyState
        title={
          error
            ? "This thread couldn't be loaded. Use Refresh to try again."
            : "This thread isn't available in this computer's cached history."
        }
      />
    </ClosedComposer>
  );
}

interface ThreadProps {
  conversation: Conversation;
  title: string;
  rootId: string;
  page: CollectionContent;
  isNewest: boolean;
}

function Thread({ conversation, title, rootId, page, isNewest }: ThreadProps) {
  const engine = useEngine();
  const rights = useMessageRights(conversation);
  const { root, messages: replies } = page;
  const items = useMemo(() => (root ? [root, ...replies].sort(compareMessages) : replies), [root, replies]);
  const replyCount = replies.length;
  const beginAt = useFirstCall(rootId);
  useEffect(() => {
    const place = readingPlace(engine);
    place.threadRoot = rootId;
    return () => {
      place.threadRoot = null;
    };
  }, [engine, rootId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each reply there is something new to have seen
  useEffect(() => seeThread(engine), [engine, rootId, replyCount]);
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
        beginAt={beginAt}
        onReading={(isAtLatest) => setReadingThread(engine, isAtLatest && isNewest)}
        onLoadOlder={nothing}
        rights={rights}
      />
      {root && !root.deleted ? (
        <Composer
          conversation={conversation}
          title={title}
          threadRoot={rootId}
          replyTo={null}
          replyName=""
          onCancelReply={nothing}
        />
      ) : (
        <ClosedComposer conversationId={conversation.id} threadRoot={rootId}>
          <ClosedNote
            text={
              root
                ? "The first message was deleted, so nobody can reply in this thread any more."
                : "You can't reply in this thread, because its first message isn't available to you."
            }
          />
        </ClosedComposer>
      )}
    </>
  );
}

/** Where the thread calls the user: while they read further up, they stay there. */
function useFirstCall(rootId: string): string | undefined {
  const engine = useEngine();
  const call = useAppState(() => openCalls(engine).findLast((open) => open.rootId === rootId)?.messageId);
  const [shown, setShown] = useState(call);
  useEffect(() => {
    if (call && !readingPlace(engine).isFurtherUpInThread) setShown(call);
  }, [engine, call]);
  return shown;
}

const nothing = async () => {};
