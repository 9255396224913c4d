/** Goes on saying why there was no call once the call's screen has made room. Whoever called may have looked away. */
import { PhoneOff, X } from "lucide-react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { dismissFailure } from "../../calls/call-view";
import { callTitle } from "../../calls/ui/call-texts";

export function FailedCallNotice() {
  const engine = useEngine();
  const failure = useAppState(({ call }) => (call.phase === "ended" ? null : call.failure));
  if (!failure) return null;
  return (
    <div className="news-line-item notice-stack-item" role="alert">
      <PhoneOff size={16} aria-hidden />
      <span>
        No call with <bdi>{callTitle(failure)}</bdi>. {failure.text}
      </span>
      <button
        type="button"
        className="icon-button"
        aria-label="Dismiss"
        onClick={() => dismissFailure(engine)}
      >
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}
