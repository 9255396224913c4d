/** Somebody calls. The card leaves the screen and whatever is being typed alone. */
import { Phone, PhoneOff, Video } from "lucide-react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { dialogFocusStack } from "../../application/ui/keys/focus";
import { useText } from "../../i18n/text";
import { setMinimized } from "../call-view";
import { declineCall } from "../end-call";
import { acceptCall } from "../start-call";
import { CallAvatar } from "./call-avatar";
import { CallStatus } from "./call-status";
import "./incoming-call-card.css";

export function IncomingCallCard() {
  const text = useText();
  const title = useAppState(({ call }) => call.title);
  const isVideo = useAppState(({ call }) => call.video);
  const error = useAppState(({ call }) => call.error);
  return (
    <section
      className="incoming-call-card"
      role="alertdialog"
      data-above-dialogs
      // Whoever is writing goes on with it.
      onMouseDown={(event) => event.preventDefault()}
      aria-label={text(isVideo ? "call_video_from" : "call_voice_from", { name: title })}
    >
      <div className="incoming-call-card-who" role="alert">
        <CallAvatar size={48} />
        <span className="two-lines">
          <strong dir="auto">{title}</strong>
          <CallStatus />
        </span>
      </div>
      {error ? <p className="banner warning">{error}</p> : <Answers isVideo={isVideo} />}
    </section>
  );
}

function Answers({ isVideo }: { isVideo: boolean }) {
  const engine = useEngine();
  const text = useText();
  const AnswerIcon = isVideo ? Video : Phone;
  const answer = (withVideo = isVideo) => {
    void acceptCall(engine, withVideo);
    // Whoever is busy in a dialog goes on with it: the call's small window lies above.
    if (dialogFocusStack.length > 0) setMinimized(engine, true);
  };
  return (
    <div className="incoming-call-card-answers">
      <button type="button" className="button danger" onClick={() => declineCall(engine)}>
        <PhoneOff size={16} aria-hidden />
        {text("conn_decline")}
      </button>
      {isVideo && (
        <button
          type="button"
          className="button secondary"
          aria-label={text("call_answer_voice")}
          onClick={() => answer(false)}
        >
          <Phone size={16} aria-hidden />
          {text("call_voice_only")}
        </button>
      )}
      <button
        type="button"
        className="button"
        aria-label={isVideo ? text("call_answer_video") : undefined}
        onClick={() => answer()}
      >
        <AnswerIcon size={16} aria-hidden />
        {text("call_answer")}
      </button>
    </div>
  );
}
