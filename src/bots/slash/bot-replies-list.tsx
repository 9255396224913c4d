/** What bots have answered to this user alone. It stands over the field until it is dismissed, and is kept nowhere. */
import { X } from "lucide-react";
import { dismissBotReply } from "../../application/engine/connection/change-notices";
import type { BotReply } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { BotTag } from "../../people/look/badges";
import "./bot-replies-list.css";

export function BotRepliesList({ conversationId }: { conversationId: string }) {
  const replies = useAppState(({ botReplies }) => botReplies[conversationId]) ?? [];
  return (
    // It is there from the start, for only what changes in it is read out.
    <div className="bot-replies-list" aria-live="polite">
      {replies.length > 0 && (
        <ul aria-label="Answers only you can see">
          {replies.map((reply) => (
            <Reply key={reply.interactionId} reply={reply} />
          ))}
        </ul>
      )}
    </div>
  );
}

/** The newest is the last, and there is room for a few. */
function showReply(row: HTMLElement | null): void {
  row?.scrollIntoView({ block: "nearest" });
}

function Reply({ reply }: { reply: BotReply }) {
  const { interactionId, conversationId, botId, command, content } = reply;
  const engine = useEngine();
  const name = useAppState(({ users }) => users[botId]?.displayName) ?? "A bot";
  return (
    <li ref={showReply}>
      <div>
        <p className="bot-replies-list-head">
          <strong dir="auto">{name}</strong> <BotTag /> answered /{command}
        </p>
        <p className="bot-replies-list-text" dir="auto">
          {content}
        </p>
        <small className="faint">Only you can see this.</small>
      </div>
      <button
        type="button"
        className="icon-button"
        aria-label="Dismiss"
        title="Dismiss"
        onClick={() => dismissBotReply(engine, conversationId, interactionId)}
      >
        <X size={16} aria-hidden />
      </button>
    </li>
  );
}
