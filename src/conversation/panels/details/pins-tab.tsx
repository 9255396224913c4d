/*
 * Renders one page of a conversation's pinned messages. The collection from useMessageCollection
 * is shared by the refresh button and the paging controls, while the count, the empty note and the
 * list read its page.
 */
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { pluralize } from "../../../i18n/pluralize";
import { CollectionControls, RefreshButton } from "../collections/collection-controls";
import { PinnedMessages } from "../collections/pinned-panel";
import { useMessageCollection } from "../collections/use-message-collection";

export function PinsTab({ conversation }: { conversation: Conversation }) {
  const collection = useMessageCollection({ conversationId: conversation.id, kind: "pins" });
  // While page is missing, the count stays blank and the list gets an empty array. Placeholders
  // need loading without a page, so a reload that keeps its page leaves the messages in view.
  const { page, loading } = collection;
  return (
    <>
      <div className="collection-tools">
        <small>{page && `${pluralize(page.messages.length, "message")} on this page`}</small>
        <RefreshButton collection={collection} />
      </div>
      <CollectionControls collection={collection} />
      {loading && !page && <SkeletonRows of="people" />}
      {page?.messages.length === 0 && (
        <p className="panel-note">
          Nothing is pinned on this page. Pin a message from its menu so everyone in the conversation can find
          it.
        </p>
      )}
      <PinnedMessages conversationId={conversation.id} messages={page?.messages ?? []} />
    </>
  );
}
