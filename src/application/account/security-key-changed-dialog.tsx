/** Where the user decides whether to trust a contact's new security key. */
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useAppState, useEngine } from "../state/engine-context";
import { ModalDialog } from "../ui/dialog";
import "./security-key-changed-dialog.css";

interface SecurityKeyChangedDialogProps {
  userId: string;
  onClose: () => void;
}

export function SecurityKeyChangedDialog({ userId, onClose }: SecurityKeyChangedDialogProps) {
  const engine = useEngine();
  // An unknown user gives undefined and a nameless one an empty string; || covers both, so the
  // title reads "This person's security key changed".
  const name = useAppState((state) => state.users[userId]?.displayName) || "This person";
  const alert = useAppState((state) => state.identityAlerts.find((pin) => pin.userId === userId));
  const [accepting, setAccepting] = useState(false);
  // Returning any earlier would skip hooks on some renders, which React doesn't allow. With no
  // alert for this user there is nothing to draw.
  if (!alert) return null;

  // The dialog closes only after the engine has accepted the key. A failure becomes a notice and
  // leaves it open.
  const accept = async () => {
    // Disables the button for the time of the call, so a second click can't accept twice.
    setAccepting(true);
    try {
      await engine.acceptIdentity(userId);
      onClose();
    } catch (error) {
      engine.notice("error", error instanceof Error ? error.message : "Couldn't accept the key");
    } finally {
      // Runs after success and failure alike; without it one failed attempt would leave the button
      // disabled.
      setAccepting(false);
    }
  };
  // A null or empty changedTo disables accepting too, as there is no new key to trust. "Not now"
  // just closes.
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={onClose}>
        Not now
      </button>
      <button type="button" className="button" disabled={accepting || !alert.changedTo} onClick={accept}>
        Continue with the new key
      </button>
    </>
  );
  return (
    <ModalDialog title={`${name}'s security key changed`} onClose={onClose} footer={footer}>
      <div className="key-changed">
        <div className="banner warning">
          <TriangleAlert size={18} aria-hidden />
          <span>
            Messages to and from {name} are paused. This happens when someone reinstalls Vantro without their
            recovery key, and it's also what an attacker would cause.
          </span>
        </div>
        <p>
          If you weren't expecting this, ask {name} in person or on a call you trust whether they set Vantro
          up again before you continue.
        </p>
        <p className="faint">
          Continuing trusts exactly this key. If the server presents yet another key later, you'll be asked
          again.
        </p>
      </div>
    </ModalDialog>
  );
}
