/** Leaving a community, and for its owner ending it for everybody. */
import { useState } from "react";
import { newRequestId } from "../../application/api/request-id";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { deleteCommunity, leaveCommunity } from "../members/leaving";
import type { OrgDetail } from "../org-records";
import "./membership-card.css";

export function MembershipCard({ org, permissions }: Pick<OrgDetail, "org" | "permissions">) {
  const { show, ui } = useOwnDialog();
  const { canLeave, isOwner } = permissions;
  return (
    <Card
      title="Your membership"
      sub="Leaving removes you from this community's channels and voice rooms. Your direct messages stay."
    >
      <div className="membership-card-buttons">
        <button
          type="button"
          className="button secondary small"
          disabled={!canLeave}
          onClick={() => show((onClose) => <LeaveDialog org={org} onClose={onClose} />)}
        >
          Leave community
        </button>
        {isOwner && (
          <button
            type="button"
            className="button danger small"
            onClick={() => show((onClose) => <DeleteCommunityDialog org={org} onClose={onClose} />)}
          >
            Delete community…
          </button>
        )}
      </div>
      {!canLeave && (
        <p className="faint">You're the only owner. Make someone else an owner (People) before you leave.</p>
      )}
      {ui}
    </Card>
  );
}

interface EndingDialogProps {
  org: Pick<OrgDetail["org"], "id" | "name">;
  onClose: () => void;
}

function LeaveDialog({ org: { id, name }, onClose }: EndingDialogProps) {
  const engine = useEngine();
  const action = useAction();
  return (
    <FormDialog
      title={`Leave ${name}?`}
      submit={{ label: "Leave", busyLabel: "Leaving…", danger: true }}
      action={action}
      onSubmit={() => void action.run(() => leaveCommunity(engine, id))}
      onClose={onClose}
    >
      <p>You'll stop seeing its channels. To come back you'll need a new invitation.</p>
    </FormDialog>
  );
}

function DeleteCommunityDialog({ org: { id, name }, onClose }: EndingDialogProps) {
  const engine = useEngine();
  const action = useAction();
  const [typed, setTyped] = useState("");
  // However often it is tried, one community ends.
  const [requestId] = useState(newRequestId);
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
