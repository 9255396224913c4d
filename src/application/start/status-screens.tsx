/** The full-page screens for when neither the app nor the sign-in can be shown. */
import type { ReactNode } from "react";
import { useHeadingFocus } from "../account/step-heading";
import { BrandMark } from "../ui/pictures/brand-mark";
import { MascotArt } from "../ui/pictures/mascot-art";
import "./status-screens.css";

/** By the code with which the service refuses this device. */
const SIGNED_OUT_REASON_TEXTS = new Map([
  [
    "device_revoked",
    "This computer was removed from your account from another of your devices, so it was signed out. Sign in again and your chats are all there.",
  ],
  [
    "keys_replaced",
    "Your account began afresh on another computer, so this one was signed out. What was said before in private stays closed.",
  ],
  ["account_disabled", "Your account is disabled on this server, so this computer was signed out."],
  [
    "unknown_device",
    "The server no longer knows this computer (it may have been reset), so it was signed out. Sign in again and your chats are all there.",
  ],
]);

/**
 * Offers nothing to press, as it stands only until another screen takes over. It also covers a
 * revoked account while that is being erased.
 */
export function OpeningScreen() {
  return (
    <main className="status-screens-page" aria-busy>
      <BrandMark size={56} />
      <p className="muted">Opening Vantro…</p>
    </main>
  );
}

/**
 * The names are joined as they come: "IndexedDB storage" and "WebSockets" give "It needs IndexedDB
 * storage, WebSockets."
 */
export function UnsupportedBrowserScreen({ missing }: { missing: readonly string[] }) {
  return (
    <StatusCard
      title="This computer can't run Vantro"
      text={`Vantro keeps your keys and encrypts every message on this computer. It needs ${missing.join(", ")}.`}
    >
      <p className="faint">Install the newest version of Vantro and try again.</p>
    </StatusCard>
  );
}

/**
 * Changes nothing by itself; taking over from the other window is up to `onUseHere`.
 */
export function OpenElsewhereScreen({ onUseHere }: { onUseHere: () => void }) {
  return (
    <StatusCard
      title="Vantro is open in another window"
      text="This computer is one Vantro device, and one window at a time keeps it connected."
    >
      <StatusButton label="Use Vantro here" onClick={onUseHere} />
    </StatusCard>
  );
}

interface SignedOutScreenProps {
  /** A code; unknown ones have a text too. */
  reason?: string | null;
  /** Why the app couldn't start; without it, this device was signed out. */
  message?: string | null;
  /**
   * Called by the button in both cases, also when it reads "Try again", so the caller has to tell
   * a failed start from a lost link.
   */
  onLinkAgain: () => void;
}

export function SignedOutScreen({ reason, message, onLinkAgain }: SignedOutScreenProps) {
  // A message wins over a reason given with it. An empty one counts as none and leads to the
  // signed-out text.
  if (message) {
    return (
      <StatusCard title="Vantro couldn't start" text={message}>
        <StatusButton label="Try again" onClick={onLinkAgain} />
      </StatusCard>
    );
  }
  // A missing reason is looked up as "", which has no entry and so gets the general text, as does
  // a code that isn't listed. The `Map` matters: a plain object would answer a code such as
  // "constructor" with an inherited member.
  const text =
    SIGNED_OUT_REASON_TEXTS.get(reason ?? "") ?? "This computer is no longer linked to your account.";
  return (
    <StatusCard title="Signed out" text={text}>
      <StatusButton label="Link this computer again" onClick={onLinkAgain} />
    </StatusCard>
  );
}

/**
 * The common frame of these screens, also used for an account that can't be read.
 * `useHeadingFocus` is a hook called within the markup, so the element that carries it mustn't
 * become conditional, nor may an early return be put before it.
 */
export function StatusCard({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  return (
    <main className="status-screens-page">
      <div ref={useHeadingFocus(title)} className="card status-screens-card step-heading">
        <MascotArt pose="confused" />
        <h1>{title}</h1>
        <p className="muted">{text}</p>
        {children}
      </div>
    </main>
  );
}

/**
 * The explicit type keeps the button from submitting a form, should it ever stand in one.
 */
export function StatusButton({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <button type="button" className="button large" onClick={onClick}>
      {label}
    </button>
  );
}
