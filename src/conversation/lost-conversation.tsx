/** Somebody was writing here when the conversation went away: their words are all that is left of it. */
import { navigateTo, type Route } from "../application/navigation/routes";
import { useEngine } from "../application/state/engine-context";
import { EmptyState } from "../application/ui/empty-state";
import { useText } from "../i18n/text";
import { ClosedComposer, UnsentWords } from "./composer/closed-composer";
import { otherWordsIn } from "./message/unfinished-edits";
import "./conversation-screen.css";
import "./lost-conversation.css";

interface LostConversationProps {
  conversationId: string;
  route: Route;
}

export function LostConversation({ conversationId, route }: LostConversationProps) {
  const back = useText()("conv_back");
  const { section, threadRoot } = route;
  const others = otherWordsIn(useEngine(), conversationId);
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
      {others.length > 0 && (
        <div className="composer">
          {others.map((text) => (
            <UnsentWords key={text} text={text} />
          ))}
        </div>
      )}
      {threadRoot && <ClosedComposer conversationId={conversationId} threadRoot={threadRoot} />}
      <ClosedComposer conversationId={conversationId} />
    </main>
  );
}
