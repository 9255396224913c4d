/** Says that a message was forwarded, and from where. */
import type { ForwardOrigin } from "../../application/messages/rich-content";
import { goToMessage } from "../../application/navigation/jump-to-message";
import { useEngine } from "../../application/state/engine-context";
import { formatClockTime, formatDayLabel, LATEST_TIME } from "../../i18n/dates";
import { useText } from "../../i18n/text";
import { ForwardArrow } from "./arrows";

export function ForwardedHeader({ origin }: { origin?: ForwardOrigin }) {
  const text = useText();
  return (
    <p className="message-forwarded">
      <ForwardArrow size={14} aria-hidden />
      {text("msg_forwarded")}
      {origin && (
        <>
          {" · "}
          <Origin origin={origin} />
        </>
      )}
    </p>
  );
}

function Origin({ origin }: { origin: ForwardOrigin }) {
  const engine = useEngine();
  const { place, at, conversationId, messageId } = origin;
  const from = (
    <span>
      <bdi>{place}</bdi>
      {at !== null && at <= LATEST_TIME && ` • ${formatDayLabel(at)} ${formatClockTime(at)}`}
    </span>
  );
  if (!conversationId || !messageId) return from;
  const open = () => {
    if (engine.state.get().conversations[conversationId]) void goToMessage(engine, conversationId, messageId);
    else engine.notice("info", "You can't open this message: you're not in that conversation.");
  };
  return (
    <button type="button" className="link-button" aria-label={`Open the original in ${place}`} onClick={open}>
      {from} ›
    </button>
  );
}
