/** The threads of a conversation, the one answered last first. */
import { useMemo, useState } from "react";
import { filterThreadsByTitle, givenTitle, threadTitleOf } from "../../../application/messages/threads";
import { navigateTo } from "../../../application/navigation/routes";
import { useAppState } from "../../../application/state/engine-context";
import { EmptyState } from "../../../application/ui/empty-state";
import { MascotArt } from "../../../application/ui/pictures/mascot-art";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { useMemberDisplayIn } from "../../../community/members/member-display";
import { formatTimeAgo } from "../../../i18n/dates";
import { pluralize } from "../../../i18n/pluralize";
import { CollectionControls, CollectionFilter } from "../collections/collection-controls";
import type { CollectionContent } from "../collections/message-collection";
import { useMessageCollection } from "../collections/use-message-collection";
import { useMessageRights } from "../message-rights";
import type { PanelProps } from "../panel-place";
import "./threads-list.css";

/**
 * What a row needs to know of a thread, already reduced to plain values so that rows needn't look
 * into messages.
 */
interface ThreadSummary {
  rootId: string;
  title: string;
  /** Null when the first message isn't among those that are shown. */
  sender: { id: string; isMe: boolean } | null;
  replies: number;
  /**
   * Null when no time is given; the row then leaves out the dot and the time.
   */
  lastReplyTs: number | null;
}

/**
 * Joins the threads of a page with their first messages, keeping the order in which the threads
 * come. A thread r1 with 3 replies whose first message isn't in the page becomes "Earlier thread"
 * with a null sender, and its row reads "Someone · 3 replies".
 */
function threadSummaries({ threads, messages }: CollectionContent): ThreadSummary[] {
  // The default turns an undefined time into null, which the row's check against null relies on.
  return threads.map(({ rootId, replyCount, lastReplyTs = null }) => {
    const root = messages.find(({ id }) => id === rootId);
    const summary = { rootId, replies: replyCount, lastReplyTs };
    // Must come before the title is made, since everything after it reads from the root message.
    // The id and reply count are still right, so the thread can be opened.
    if (!root) return { ...summary, title: "Earlier thread", sender: null };
    // The name of the first attachment is handed over for messages without usable words, and
    // "Attachment" where there is none.
    const title = threadTitleOf(givenTitle(root), root.text, root.attachments[0]?.name ?? "Attachment");
    const sender = { id: root.senderUserId, isMe: root.outgoing };
    // Deletion overrides whatever title was worked out, but the sender is kept and still named in
    // the row.
    return { ...summary, title: root.deleted ? "Deleted message" : title, sender };
  });
}

export function ThreadsList({ conversation, section }: Pick<PanelProps, "conversation" | "section">) {
  const { id: conversationId } = conversation;
  // Decides whether the empty list explains how to start a thread; people without that right see
  // just the title.
  const { startThreads } = useMessageRights(conversation);
  const collection = useMessageCollection({ conversationId, kind: "threads" });
  const [typed, setTyped] = useState("");
  const { page, loading } = collection;
  // Depends on the page alone, so typing in the filter doesn't build the summaries again.
  const threads = useMemo(() => (page ? threadSummaries(page) : []), [page]);
  // Filters what the current page holds. An empty result therefore has two wordings: with
  // something typed nothing matched, without it the page has no threads.
  const shown = filterThreadsByTitle(threads, typed);
  return (
    <div className="threads-list">
      <CollectionControls collection={collection} />
      <CollectionFilter collection={collection} label="Search threads" value={typed} onValue={setTyped} />
      {loading && !page && <SkeletonRows of="people" />}
      {page && shown.length === 0 && (
        <EmptyState
          picture={<MascotArt pose="loading" size={96} />}
          title={typed ? "No thread matches." : "No threads here yet."}
          text={
            typed || !startThreads
              ? undefined
              : "To start one, open a message's menu and choose Reply in thread."
          }
        />
      )}
      <ul>
        {shown.map((thread) => (
          <ThreadRow
            key={thread.rootId}
            conversationId={conversationId}
            thread={thread}
            onOpen={() => navigateTo({ section, conversationId, panel: "thread", threadRoot: thread.rootId })}
          />
        ))}
      </ul>
    </div>
  );
}

interface ThreadRowProps {
  conversationId: string;
  thread: ThreadSummary;
  /**
   * Set by the list, which knows the section; the row itself doesn't navigate.
   */
  onOpen: () => void;
}

function ThreadRow({ conversationId, thread, onOpen }: ThreadRowProps) {
  const { title, sender, replies, lastReplyTs } = thread;
  const { nicknames } = useMemberDisplayIn(conversationId);
  // A nickname in this conversation wins over the display name. Without a sender the selector
  // gives null, and for a user missing from the state undefined; both end as "Someone" below.
  const known = useAppState(
    ({ users }) => sender && (nicknames.get(sender.id) ?? users[sender.id]?.displayName),
  );
  // The user's own threads read "You" even if a nickname is set.
  const name = sender?.isMe ? "You" : (known ?? "Someone");
  return (
    <li>
      <button type="button" className="person-row" onClick={onOpen}>
        <span className="two-lines">
          <strong dir="auto">{title}</strong>
          <small>
            <bdi>{name}</bdi> · {pluralize(replies, "reply", "replies")}
            {lastReplyTs !== null && (
              <>
                {" · "}
                <time>{formatTimeAgo(lastReplyTs)}</time>
              </>
            )}
          </small>
        </span>
      </button>
    </li>
  );
}
