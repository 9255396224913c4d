/** Asks whoever was away whether they want to be heard again. Like a call that comes in, it waits beside what they do. */
import { Phone } from "lucide-react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { forgetWayBack } from "../call-view";
import { isInElsewhere } from "../going-calls";
import { returnToCall } from "../start-call";
import { callTitle } from "./call-texts";
import "./incoming-call-card.css";

/**
 * Offers the way back after a lost connection for as long as that same call goes on. Declining
 * forgets the offer, and rejoining hands over to returnToCall.
 */
export function WayBackCard() {
  const engine = useEngine();
  // Yields a string or null, so the card's whole visibility hangs on one plain value, and
  // unrelated state changes leave it alone.
  const title = useAppState(({ call, calls }) => {
    const { wayBack } = call;
    const going = wayBack && calls[wayBack.conversationId];
    // Comparing ids matters because a conversation can have a new call by now. If call "a" was
    // lost and "b" is running there, nothing is offered. The same goes for a call that has ended
    // or that isInElsewhere reports.
    if (!going || going.id !== wayBack.callId || isInElsewhere(engine, going)) return null;
    // The title is the one kept with the way back, while voiceRoom comes from the call as it
    // stands now.
    return callTitle({ title: wayBack.title, voiceRoom: going.voiceRoom });
  });
  if (title === null) return null;
  return (
    <section
      className="incoming-call-card"
      role="alertdialog"
      data-above-dialogs
      // Whoever is writing goes on with it.
      onMouseDown={(event) => event.preventDefault()}
      aria-label={`Go back to the call: ${title}`}
    >
      <div className="incoming-call-card-who" role="alert">
        <span className="two-lines">
          <strong dir="auto">{title}</strong>
          <small>The connection was lost. Go back to the call?</small>
        </span>
      </div>
      <div className="incoming-call-card-answers">
        <button type="button" className="button secondary" onClick={() => forgetWayBack(engine)}>
          Not now
        </button>
        <button type="button" className="button" onClick={() => void returnToCall(engine)}>
          <Phone size={16} aria-hidden />
          Rejoin
        </button>
      </div>
    </section>
  );
}
