/** Changes one line of text of the account. */
import { useState } from "react";
import { describeWith } from "../../application/readable-error";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { NameField } from "../../application/ui/forms/name-field";

/**
 * Gives failures in this dialog their own wording to fall back on.
 */
const describeFailure = describeWith("Couldn't save. Try again.");

interface AccountFieldDialogProps {
  title: string;
  label: string;
  initial: string;
  max: number;
  hint: string;
  rule?: (typed: string) => string | null;
  onSave: (value: string) => Promise<unknown>;
  onClose: () => void;
}

/**
 * Holds the typed text and leaves the saving to onSave, so the same dialog serves the display name
 * and the username.
 */
export function AccountFieldDialog(props: AccountFieldDialogProps) {
  const { title, label, initial, max, hint, rule, onSave, onClose } = props;
  const action = useAction(describeFailure);
  // Taken over once, when the dialog opens; a later change of initial doesn't overwrite what is
  // being typed.
  const [typed, setTyped] = useState(initial);
  const save = () => {
    const value = typed.trim();
    // Nothing to save counts as done: " Ada " over "Ada" closes without a request, and so does an
    // empty field, so a name can't be cleared here.
    if (value === "" || value === initial) return onClose();
    void action.run(async () => {
      await onSave(value);
      // Reached only when onSave succeeds. After a failure the dialog stays open with the typed
      // text still in it.
      onClose();
    });
  };
  return (
    <FormDialog
      title={title}
      submit={{ label: "Save", busyLabel: "Saving…" }}
      action={action}
      onSubmit={save}
      onClose={onClose}
    >
      <NameField
        first
        label={label}
        hint={hint}
        rule={rule}
        maxLength={max}
        autoComplete="off"
        dir="auto"
        disabled={action.busy}
        value={typed}
        onValue={setTyped}
      />
    </FormDialog>
  );
}
