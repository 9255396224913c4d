/** Gives the account another address, once its owner has shown that they read what goes there. */
import { type ReactNode, useId, useState } from "react";
import { digitsOnly, isEmail, maskEmail, normalizeEmail } from "../../../contract/accounts/account-rules";
import { useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { DialogForm } from "../../application/ui/dialogs/form-dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { TextField } from "../../application/ui/forms/forms";
import { emailChangeConfirm, emailChangeStart } from "./account-settings-api";
import { CodeField } from "./codes/code-field";
import { CurrentPassword } from "./current-password";

interface ChangeEmailDialogProps {
  current: string;
  onClose: () => void;
  onChanged: (email: string) => void;
}

/**
 * Both steps live in this one component, and `asked` tells them apart: null shows the form for
 * password and address, a string shows the form for the code. The typed address and password are
 * kept here, above both forms, so going back finds them still filled in.
 */
export function ChangeEmailDialog({ current, onClose, onChanged }: ChangeEmailDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const [newEmail, setNewEmail] = useState("");
  const [password, setPassword] = useState("");
  /** The new address as the service answers it, once a code is on its way there. */
  const [asked, setAsked] = useState<string | null>(null);
  const [code, setCode] = useState("");

  const start = () => {
    // Normalised first, so that the check and the request see the same address.
    const address = normalizeEmail(newEmail);
    const isReady = password !== "" && isEmail(address);
    action.submit(isReady ? null : "Enter your password and the new address.", async () => {
      // Storing the answer is what opens the second step. If the request fails, `asked` stays null
      // and the first form remains.
      setAsked((await emailChangeStart(engine, password, address)).email);
    });
  };
  // Only digits count towards the six, so "123 456" passes; the field's limit of 7 leaves room for
  // that one separator.
  const confirm = () =>
    action.submit(digitsOnly(code).length === 6 ? null : "Enter the 6-digit code.", async () => {
      // The parent gets the address that the service confirms, not the one typed here, and gets it
      // before the dialog closes.
      onChanged(await emailChangeConfirm(engine, code));
      engine.notice("info", "Your email address was changed.");
      onClose();
    });
  // Clears the error and the old code, so neither turns up again in another step. The address and
  // password are left alone for correcting.
  const goBack = () => {
    action.setError(null);
    setCode("");
    setAsked(null);
  };

  if (asked === null) {
    return (
      <StepDialog
        action={action}
        submit={{ label: "Send code", busyLabel: "Sending…" }}
        onSubmit={start}
        onClose={onClose}
      >
        <p className="muted">
          Now <bdi>{maskEmail(current)}</bdi>. We'll send a code to the new address; your account changes over
          once you enter it, and we tell the old address.
        </p>
        <TextField
          first
          type="email"
          label="New email"
          autoComplete="email"
          disabled={action.busy}
          value={newEmail}
          onValue={setNewEmail}
        />
        <CurrentPassword disabled={action.busy} value={password} onValue={setPassword} />
      </StepDialog>
    );
  }
  // The key sets this dialog apart from the one of the first step, which has none. React therefore
  // mounts a new one instead of updating the old, and nothing held inside it carries over.
  return (
    <StepDialog
      key="code"
      action={action}
      submit={{ label: "Change email", busyLabel: "Changing…" }}
      onBack={goBack}
      onSubmit={confirm}
      onClose={onClose}
    >
      <p className="muted">
        If <bdi>{asked}</bdi> can be used, a 6-digit code is on its way there. It works for 30 minutes.
      </p>
      <CodeField
        first
        isNumeric
        label="Code"
        maxLength={7}
        disabled={action.busy}
        value={code}
        onValue={setCode}
      />
    </StepDialog>
  );
}

interface StepDialogProps {
  action: Action;
  submit: { label: string; busyLabel: string };
  /** From the second step, which stands on what was written in the first. */
  onBack?: () => void;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

/**
 * `onBack` decides two things: whether the footer offers Back or Cancel, and whether the dialog
 * counts as written in.
 */
function StepDialog({ action, submit, onBack, onSubmit, onClose, children }: StepDialogProps) {
  // The footer is handed to the dialog apart from the form, so its submit button names the form by
  // this id to submit it.
  const formId = useId();
  const footer = (
    <>
      {onBack ? (
        <button type="button" className="button secondary" disabled={action.busy} onClick={onBack}>
          Back
        </button>
      ) : (
        <CancelButton disabled={action.busy} />
      )}
      <button type="submit" form={formId} className="button" disabled={action.busy}>
        {action.busy ? submit.busyLabel : submit.label}
      </button>
    </>
  );
  return (
    <ModalDialog title="Change your email" isWritten={onBack !== undefined} onClose={onClose} footer={footer}>
      <DialogForm id={formId} error={action.error} onSubmit={onSubmit}>
        {children}
      </DialogForm>
    </ModalDialog>
  );
}
