/** Taking this browser out of the account, also when the service can't confirm it. */
import { LogOut } from "lucide-react";
import { useState } from "react";
import { useAccountActions } from "../../application/account/account-actions";
import { SignOutUnconfirmedError, UnsentMessagesError } from "../../application/account/errors";
import { useKeysNote } from "../../application/account/keys-note";
import { useLeavingNote } from "../../application/account/leaving-note";
import { signOutDevice } from "../../application/account/sign-out";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";

/**
 * Used on the card and in the dialog's first step. There the notes are appended with no separator,
 * so a note has to bring its own leading space.
 */
const NOTHING_LOST = "Your chats stay on Vantro's servers and are all there when you sign in again.";
const STILL_LISTED =
  "If you sign out now, the server still lists this computer as a device until you remove it in Settings › Devices on another of your devices.";

/**
 * Created once for the module, so `useAction` gets the same function on each render.
 */
const describeFailure = describeWith("Couldn't sign out");

export function SignOutCard() {
  const { show, ui } = useOwnDialog();
  return (
    <Card
      title="Sign out of this computer"
      sub={`This computer leaves your account and forgets its sign-in. ${NOTHING_LOST}`}
      actions={
        <button
          type="button"
          className="button secondary small"
          onClick={() => show((onClose) => <SignOutDialog onClose={onClose} />)}
        >
          <LogOut size={14} aria-hidden />
          Sign out
        </button>
      }
    >
      {ui}
    </Card>
  );
}

/**
 * Works in two steps within one dialog. The first press asks for a confirmed sign-out; if that
 * can't be had, `doubt` is set and the dialog turns into a second question, where pressing again
 * goes ahead regardless.
 */
function SignOutDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const { finishSignOut } = useAccountActions();
  const [doubt, setDoubt] = useState<SignOutUnconfirmedError | null>(null);
  const action = useAction(describeFailure);
  const keysNote = useKeysNote();
  const leavingNote = useLeavingNote();
  // `doubt` is read from the current render: null on the first press, so `signOutDevice` gets
  // `false`, and set on the second, so it gets `true`.
  const signOut = () =>
    void action.run(async () => {
      try {
        await signOutDevice(engine, doubt !== null);
      } catch (failure) {
        // Only an unconfirmed sign-out leads to the second question. Other failures go on to
        // `action.run`, and the dialog stays in the step it was in.
        if (!(failure instanceof SignOutUnconfirmedError)) throw failure;
        setDoubt(failure);
        // Returning here skips `finishSignOut`, so the user stays signed in until they have
        // answered.
        return;
      }
      // Kept outside the `try`, so a failure while finishing is never taken for an unconfirmed
      // sign-out.
      await finishSignOut();
    });
  // Messages not yet sent are a different doubt from a silent server: the title stays a plain
  // question and the text tells the error's own consequence.
  const isUnsent = doubt?.cause instanceof UnsentMessagesError;
  // The keys change with the step so that React mounts new buttons. `autoFocus` acts only on
  // mounting, so without a new key the focus would stay on the button just pressed.
  const footer = (
    <>
      <button
        key={doubt ? "stay" : "cancel"}
        type="button"
        className="button secondary"
        // biome-ignore lint/a11y/noAutofocus: the next press mustn't lose what isn't sent
        autoFocus={doubt !== null}
        disabled={action.busy}
        onClick={onClose}
      >
        {doubt ? "Stay signed in" : "Cancel"}
      </button>
      <button
        key={doubt ? "anyway" : "out"}
        type="button"
        className={doubt ? "button danger" : "button"}
        disabled={action.busy}
        onClick={signOut}
      >
        {action.busy ? "Signing out…" : doubt ? "Sign out anyway" : "Sign out"}
      </button>
    </>
  );
  // The message gets exactly one full stop, whether or not it came with one: "The server is busy."
  // and "The server is busy" read the same.
  return (
    <ModalDialog
      title={doubt && !isUnsent ? "The server couldn't confirm" : "Sign out of this computer?"}
      onClose={onClose}
      footer={footer}
    >
      <ErrorBanner text={action.error} />
      {doubt ? (
        <>
          <p>{doubt.message.replace(/\.$/, "")}.</p>
          <p>{isUnsent ? doubt.consequence : STILL_LISTED}</p>
        </>
      ) : (
        <p>{NOTHING_LOST + keysNote + leavingNote}</p>
      )}
    </ModalDialog>
  );
}
