/** How safe the call is, and the code by which its people can tell that nobody stands between them. */
import { ChevronDown, Lock, ShieldAlert } from "lucide-react";
import { useAppState } from "../../../application/state/engine-context";
import { useText } from "../../../i18n/text";
import type { CallSecurity, CallVerification } from "../../call-state";
import { CALL_SECURITY_LABELS } from "../call-texts";
import "./call-security.css";

interface CallSecurityBadgeProps {
  isOpen: boolean;
  onToggle: () => void;
}

export function CallSecurityBadge({ isOpen, onToggle }: CallSecurityBadgeProps) {
  const text = useText();
  const security = useAppState(({ call }) => {
    // There is nothing to check before anybody can be heard.
    return call.phase === "connecting" && call.security === "verifying" ? "waiting" : call.security;
  });
  const label = security === "waiting" ? text("call_security_waiting") : CALL_SECURITY_LABELS[security];
  const Icon = security === "problem" ? ShieldAlert : Lock;
  return (
    <button
      type="button"
      className={security === "problem" ? "call-security problem" : "call-security"}
      aria-label={`${label}. Show the call's verification code`}
      aria-expanded={isOpen}
      onClick={onToggle}
    >
      <Icon size={16} aria-hidden />
      <span>{label}</span>
      <ChevronDown size={16} aria-hidden />
    </button>
  );
}

/** What stands beside the code while nothing has proven the encryption. */
const DOUBTS: Partial<Record<CallSecurity, string>> = {
  problem:
    "Media from someone in this call can't be decrypted with this key, or would arrive unencrypted. It isn't played.",
  verifying:
    "Vantro shows “Encrypted call” only after it has encrypted and decrypted media with this key in both directions.",
  waiting:
    "Vantro shows “Encrypted call” only after it has encrypted and decrypted media with this key in both directions.",
};

export function CallVerificationPanel({ emoji, digits }: CallVerification) {
  const doubt = useAppState(({ call }) => DOUBTS[call.security]);
  return (
    <section className="call-security-panel" aria-label="Verification code">
      <h2>Verification code</h2>
      <p className="call-security-emoji" role="img" aria-label={`Emoji ${emoji.join(" ")}`}>
        {emoji.map((sign, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an emoji may come twice, and keeps its place
          <span key={at}>{sign}</span>
        ))}
      </p>
      <p className="call-security-digits" dir="ltr">
        {digits}
      </p>
      {doubt && <p className="call-security-doubt">{doubt}</p>}
      <p>
        Everyone in this call should see the same emoji and digits. They come from the call's media key, which
        the caller's device made and shared with the call's members through Vantro. Matching codes show
        everyone's audio and video use that key.
      </p>
      <p>
        Vantro does not record calls or create clips. A participant report sends your written details; it does
        not attach call audio, video or a screen recording. Open a participant’s profile and choose Report to
        report them.
      </p>
    </section>
  );
}
