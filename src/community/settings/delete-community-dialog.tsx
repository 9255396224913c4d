/** Ends a community for everybody, once its name has been typed. */
import { useState } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { newRequestId } from "../../application/api/request-id";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { deleteCommunity } from "../members/leaving";

/**
 * Asks for the community's name before deleting it, and keeps the typed text and one request id
 * for as long as the dialog is mounted. The typed text enables the submit button, and on submit it
 * goes to the service call together with that id. A retry after a failure therefore sends the same
 * id again.
 */
interface DeleteCommunityDialogProps {
  org: Pick<Org, "id" | "name">;
  onClose: () => void;
}

/**
 * The submit handler checks isConfirmed itself as well as disabling the button, so a submit that
 * arrives some other way does nothing while the name is wrong.
 */
export default function DeleteCommunityDialog({ org: { id, name }, onClose }: DeleteCommunityDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const [typed, setTyped] = useState("");
  // However often it is tried, one community ends.
  const [requestId] = useState(newRequestId);
  // An exact comparison: capitals and spaces count. For "Chess Club", neither "chess club" nor
  // "Chess Club " with a trailing space is enough.
  const isConfirmed = typed === name;
  return (
    <FormDialog
      title={`Delete ${name}?`}
      submit={{ label: "Delete community", busyLabel: "Deleting…", danger: true, disabled: !isConfirmed }}
      action={action}
      onSubmit={() => isConfirmed && void action.run(() => deleteCommunity(engine, id, typed, requestId))}
      onClose={onClose}
    >
      <p className="banner error">
        This deletes the community's channels and their messages and files, its roles and invitations, for
        every member. It can't be undone.
      </p>
      <p>People's accounts, direct messages and groups stay. Type the community's name to confirm.</p>
      <TextField
        label="Community name"
        placeholder={name}
        autoComplete="off"
        spellCheck={false}
        data-unmissed
        dir="auto"
        value={typed}
        onValue={setTyped}
        data-autofocus
      />
    </FormDialog>
  );
}
