/** What stands over a conversation while one of its people waits for the other's answer. */
import { Info, UserPlus } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { describeFailure } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useText } from "../../i18n/text";
import { acceptConnection, removeConnection } from "../connections";
import { refreshConnections, useKnownConnections } from "../friends/known-connections";

const USUAL_LIMIT = 3;

/**
 * Stops at zero: 1 sent of 3 leaves 2, while 5 sent of 3 leaves 0 and not -2. A missing count is
 * taken as 0 and a missing limit as the usual one.
 */
function messagesLeftBeforeAcceptance(sent = 0, limit = USUAL_LIMIT): number {
  return Math.max(0, limit - sent);
}

export function MessageRequestSentBanner({ request }: Pick<Conversation, "request">) {
  // Only the side that wrote first sees this banner; an incoming request shows nothing here.
  if (!request || request.incoming) return null;
  const left = messagesLeftBeforeAcceptance(request.sent, request.limit);
  const begin = request.sent === 0 ? "" : "Message request sent. ";
  // With 0 sent of 3 the banner says "You can send 3 until then."; after one message it opens with
  // "Message request sent." and says "You can send 2 more until then."
  const more = request.sent === 0 ? left : `${left} more`;
  const rest = left > 0 ? `You can send ${more} until then.` : "You can't send more until they accept.";
  return (
    <div className="conversation-banner" role="status">
      <Info size={18} aria-hidden />
      <p>
        {begin}They'll see your messages if they accept. {rest}
      </p>
    </div>
  );
}

export function ConnectionRequestBanner({ person }: { person: Pick<UserSummary, "id" | "displayName"> }) {
  const engine = useEngine();
  const text = useText();
  const action = useAction();
  const list = useKnownConnections();
  const { id, displayName: name } = person;
  // Shows nothing while the list isn't known yet, or when this person isn't among those waiting
  // for an answer.
  if (!list?.incoming.some(({ user }) => user.id === id)) return null;
  // Both buttons go through here and differ only in the request and the words that follow it.
  // Declining uses the same call as removing a connection.
  const answer = (step: typeof acceptConnection, done: string) =>
    void action.run(async () => {
      try {
        await step(engine, id);
        // The banner reads the known connections, so they are fetched again before the notice; the
        // answered request then drops out of the incoming ones and the banner goes with it.
        await refreshConnections(engine);
        engine.notice("info", done);
      } catch (error) {
        engine.notice("error", describeFailure(error));
      }
    });
  return (
    <div className="conversation-banner" role="status">
      <UserPlus size={18} aria-hidden />
      <p>{text("conn_wants", { name })}</p>
      <button
        type="button"
        className="button small"
        disabled={action.busy}
        onClick={() => answer(acceptConnection, text("conn_connected", { name }))}
      >
        {text("conn_accept")}
      </button>
      <button
        type="button"
        className="button secondary small"
        disabled={action.busy}
        onClick={() => answer(removeConnection, text("conn_declined"))}
      >
        {text("conn_decline")}
      </button>
    </div>
  );
}
