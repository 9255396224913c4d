/** The line under a call's title: what is happening, or how long it has been going on. */
import { useAppState } from "../../application/state/engine-context";
import { useSecondsSince } from "./call-clock";
import { callStatusText } from "./call-texts";

export function CallStatus() {
  const since = useAppState(({ call }) => (call.phase === "connected" ? call.connectedAt : null));
  const now = useSecondsSince(since);
  const text = useAppState(({ call }) => callStatusText(call, now));
  const isClock = useAppState(({ call }) => since !== null && call.media !== "stalled");
  return (
    // Nobody wants to be told every second.
    <small className="call-status" role="status" aria-live={isClock ? "off" : "polite"}>
      {text}
    </small>
  );
}
