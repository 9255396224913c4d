/** Somebody was writing here when the conversation went away: their words are all that is left of it. */
import { navigateTo, type Route } from "../application/navigation/routes";
import { EmptyState } from "../application/ui/empty-state";
import { useText } from "../i18n/text";
import { ClosedComposer } from "./composer/closed-composer";
import "./conversation-screen.css";
import "./lost-conversation.css";

interface LostConversationProps {
  conversationId: string;
  route: Route;
}

export function LostConversation({ conversationId, route: { section, threadRoot } }: LostConversationProps) {
  const back = useText()("conv_back");
  return (
    <main className="conversation-screen lost-conversation" aria-label="Lost conversation">
      <EmptyState
        title="You can't see this conversation any more"
        text="What you were writing is still here, for you to copy."
      >
        <button type="button" className="button secondary" onClick={() => navigateTo({ section })}>
          {back}
        </button>
      </EmptyState>
      {threadRoot && <ClosedComposer conversationId={conversationId} threadRoot={threadRoot} />}
      <ClosedComposer conversationId={conversationId} />
    </main>
  );
}
