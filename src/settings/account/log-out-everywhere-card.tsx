import { LogOut } from "lucide-react";
import { useAccountActions } from "../../application/account/account-actions";
import { useKeysNote } from "../../application/account/keys-note";
import { useLeavingNote } from "../../application/account/leaving-note";
import { signOutDevice } from "../../application/account/sign-out";
import { endSession, sessions } from "../../application/api/account-api";
import { ApiError, type ApiOwner } from "../../application/api/api";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Card } from "../../application/ui/settings/settings-card";

const describeFailure = describeWith("Couldn't sign out everywhere. Try again.");

export function LogOutEverywhereCard() {
  const { show, ui } = useOwnDialog();
  return (
    <Card
      danger
      title="Log out of all devices"
      sub="Signs this account out everywhere, including here. Use it if you think someone else has your login."
      actions={
        <button
          type="button"
          className="button secondary small quiet-danger"
          onClick={() => show((onClose) => <LogOutEverywhereDialog onClose={onClose} />)}
        >
          <LogOut size={14} aria-hidden />
          Log out everywhere
        </button>
      }
    >
      {ui}
    </Card>
  );
}

function LogOutEverywhereDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const { finishSignOut } = useAccountActions();
  const action = useAction(describeFailure);
  const keysNote = useKeysNote();
  const leavingNote = useLeavingNote();
  const logOut = () =>
    action.run(async () => {
      await endOtherSessions(engine);
      await signOutDevice(engine, true);
      await finishSignOut();
    });
  return (
    <FormDialog
      title="Log out of all devices?"
      submit={{ label: "Log out everywhere", busyLabel: "Signing out…", danger: true }}
      action={action}
      onSubmit={logOut}
      onClose={onClose}
    >
      <p>
        Every phone and computer signed in to your account is signed out, then this one too. Your chats stay
        on Vantro's servers and are all there when you sign in again.
        {keysNote}
        {leavingNote}
      </p>
    </FormDialog>
  );
}

/** One after another, so that a failure leaves this browser signed in to go on with the rest. */
async function endOtherSessions(owner: ApiOwner): Promise<void> {
  for (const { id, current } of await sessions(owner)) {
    if (current) continue;
    await endSession(owner, id).catch((error) => {
      // Somebody else was faster.
      if (!(error instanceof ApiError && error.status === 404)) throw error;
    });
  }
}
