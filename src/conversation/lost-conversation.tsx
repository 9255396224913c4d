/** Somebody was writing here when the conversation went away: their words are all that is left of it. */
import { navigateTo, type Route } from "../application/navigation/routes";
import { useAppState, useEngine } from "../application/state/engine-context";
import { EmptyState } from "../application/ui/empty-state";
import { useText } from "../i18n/text";
import { ClosedComposer } from "./composer/closed-composer";
import { areWordsAt } from "./composer/writing";
import { LeftWords } from "./left-words";
import { otherWordsIn, unsentIn } from "./message/unfinished-edits";
import "./conversation-screen.css";
import "./lost-conversation.css";

interface LostConversationProps {
  conversationId: string;
  route: Route;
}

export function LostConversation({ conversationId, route }: LostConversationProps) {
  const back = useText()("conv_back");
  const { section, threadRoot } = route;
  const engine = useEngine();
  const messages = useAppState((state) => state.messages[conversationId]);
  return (
    <main className="conversation-screen lost-conversation" aria-label="Lost conversation">
      <EmptyState
        title="You can't see this conversation any more"
        // Unless it has been sent in the last moment.
        text={
          areWordsAt(engine, conversationId, threadRoot)
            ? "What you were writing is still here, for you to copy."
            : undefined
        }
      >
        <button type="button" className="button secondary" onClick={() => navigateTo({ section })}>
          {back}
        </button>
      </EmptyState>
      <LeftWords words={[...unsentIn(messages), ...otherWordsIn(engine, conversationId)]} />
      {threadRoot && <ClosedComposer conversationId={conversationId} threadRoot={threadRoot} />}
      <ClosedComposer conversationId={conversationId} />
    </main>
  );
}
