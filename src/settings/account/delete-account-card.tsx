/** The end of the account, at the service and in this browser. */
import { useState } from "react";
import { normalizeEmail } from "../../../contract/accounts/account-rules";
import { useAccountActions } from "../../application/account/account-actions";
import { LeftoverError } from "../../application/account/errors";
import { deleteAccountAndErase, eraseLeftover } from "../../application/account/sign-out";
import { leaveLastWord } from "../../application/splash";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { CardForm, Done } from "./card-form";
import { CurrentPassword } from "./current-password";
import { deleteAccountErrorText } from "./delete-errors";
import { ProviderProof } from "./provider-proof";

interface DeleteAccountCardProps {
  email: string;
  hasPassword: boolean;
}

export function DeleteAccountCard({ email, hasPassword }: DeleteAccountCardProps) {
  const isOffered = useServerFeature("account-delete");
  const [isOpen, setOpen] = useState(false);
  return (
    <Card
      danger
      title="Delete account"
      sub={
        <>
          Deletes the Vantro account <bdi>{email}</bdi> for good. You leave every community, group and
          channel, every device is signed out and your profile is erased. It can't be undone.
        </>
      }
    >
      <p className="faint">
        People you messaged keep the conversation, shown as "Deleted account", and messages that have been
        delivered stay on their devices. This computer erases its copy once the server confirms.
      </p>
      {!isOffered && <p className="banner warning">This server can't delete accounts yet.</p>}
      {isOffered && !isOpen && (
        <div className="card-form-buttons">
          <button type="button" className="button secondary small quiet-danger" onClick={() => setOpen(true)}>
            Delete my account…
          </button>
        </div>
      )}
      {isOffered && isOpen && (
        <DeleteForm email={email} hasPassword={hasPassword} onCancel={() => setOpen(false)} />
      )}
    </Card>
  );
}

function DeleteForm({ email, hasPassword, onCancel }: DeleteAccountCardProps & { onCancel: () => void }) {
  const engine = useEngine();
  const { finishSignOut } = useAccountActions();
  const action = useAction(deleteAccountErrorText);
  const [typed, setTyped] = useState("");
  const [password, setPassword] = useState("");
  const [hasSignedIn, setSignedIn] = useState(false);
  /** The account is gone, and only this browser's copy is left. */
  const [isLeftover, setLeftover] = useState(false);
  const isConfirmed = (hasPassword ? password !== "" : hasSignedIn) && isSameAddress(typed, email);

  const deleteAccount = () =>
    action.run(async () => {
      try {
        await (isLeftover ? eraseLeftover(engine) : deleteAccountAndErase(engine, password, typed));
      } catch (error) {
        setLeftover(error instanceof LeftoverError);
        throw error;
      }
      leaveLastWord(`The account of ${email} was deleted, and this computer has erased its copy.`);
      await finishSignOut();
    });
  if (isLeftover) {
    return (
      <ErrorBanner text={action.error}>
        <button type="button" className="button danger small" disabled={action.busy} onClick={deleteAccount}>
          Erase it now
        </button>
      </ErrorBanner>
    );
  }
  return (
    <CardForm onSubmit={() => isConfirmed && void deleteAccount()}>
      <TextField
        first
        type="email"
        label="Type your email to confirm"
        placeholder={email}
        autoComplete="off"
        data-unmissed
        disabled={action.busy}
        value={typed}
        onValue={setTyped}
      />
      {hasPassword ? (
        <CurrentPassword disabled={action.busy} value={password} onValue={setPassword} />
      ) : hasSignedIn ? (
        <Done text="You've shown that it's you." />
      ) : (
        <ProviderProof onSignedIn={() => setSignedIn(true)} />
      )}
      <ErrorBanner text={action.error} />
      <div className="card-form-buttons">
        <button type="button" className="button secondary small" disabled={action.busy} onClick={onCancel}>
          Keep my account
        </button>
        <button type="submit" className="button danger small" disabled={!isConfirmed || action.busy}>
          {action.busy ? "Deleting…" : "Delete my account"}
        </button>
      </div>
    </CardForm>
  );
}

function isSameAddress(typed: string, accountEmail: string): boolean {
  const email = normalizeEmail(accountEmail);
  return email !== "" && normalizeEmail(typed) === email;
}
