/** Where the user decides whether to trust a contact's new security key. */
import { TriangleAlert } from "lucide-react";
import { acceptIdentity } from "../../engine/identity-alerts";
import { errorMessageOr } from "../../readable-error";
import { useAppState, useEngine } from "../../state/engine-context";
import { useAction } from "../../ui/data/action";
import { ModalDialog } from "../../ui/dialogs/dialog";
import { ErrorBanner } from "../../ui/forms/forms";
import "./security-key-changed-dialog.css";

/**
 * The sentence is the fallback for errors whose own text isn't meant for users, such as a
 * TypeError.
 */
function failureText(error: unknown): string {
  return errorMessageOr(error, "Couldn't accept the key");
}

interface SecurityKeyChangedDialogProps {
  userId: string;
  onClose: () => void;
}

export function SecurityKeyChangedDialog({ userId, onClose }: SecurityKeyChangedDialogProps) {
  const engine = useEngine();
  // With || an empty display name falls back as well, not just a user the state doesn't know.
  const name = useAppState((state) => state.users[userId]?.displayName) || "This person";
  const alert = useAppState((state) => state.identityAlerts.find((pin) => pin.userId === userId));
  const action = useAction(failureText);
  // This has to stay below the hooks, because React needs the same hooks in the same order at
  // every render. It also lets the dialog vanish by itself once the alert leaves the state.
  if (!alert) return null;

  // A rejection from acceptIdentity skips onClose and goes to action.run, whose error the banner
  // shows. The dialog then stays open for another try.
  const accept = async () => {
    await acceptIdentity(engine, userId);
    onClose();
  };
  // Accepting is off while an attempt runs, and also when the alert has no changedTo, since there
  // would be no new key to trust. Closing stays possible in both cases and leaves the pin as it
  // is.
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={onClose}>
        Not now
      </button>
      <button
        type="button"
        className="button"
        disabled={action.busy || !alert.changedTo}
        onClick={() => action.run(accept)}
      >
        Continue with the new key
      </button>
    </>
  );
  return (
    <ModalDialog title={`${name}'s security key changed`} onClose={onClose} footer={footer}>
      <div className="security-key-changed-dialog">
        <div className="banner warning">
          <TriangleAlert size={18} aria-hidden />
          <span>
            Calls with {name} have to wait until you decide. This happens when someone reinstalls Vantro
            without their recovery key, and it's also what an attacker would cause.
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
        <ErrorBanner text={action.error} />
      </div>
    </ModalDialog>
  );
}
