/** Leaving a community, and for its owner ending it for everybody. */
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Card } from "../../application/ui/settings/settings-card";
import { leaveCommunity } from "../members/leaving";
import type { OrgDetail } from "../org-records";
import DeleteCommunityDialog from "./delete-community-dialog";
import "./membership-card.css";

/**
 * The sole owner sees "Leave community" disabled, with the way out explained below it, and not
 * hidden. Deleting is offered to owners alone, whether or not they can leave, so a sole owner can
 * still end the community.
 */
export function MembershipCard({ org, permissions }: Pick<OrgDetail, "org" | "permissions">) {
  // show takes a function that builds the dialog from the onClose it is given, and the open dialog
  // is in ui. Without ui in the card below, the buttons would open nothing.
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
        <p className="faint">You're the only owner. Make someone else an owner (Members) before you leave.</p>
      )}
      {ui}
    </Card>
  );
}

/**
 * Asks before leaving, as coming back takes a new invitation. The same action runs the call and is
 * handed to FormDialog, which thus knows of its progress and failure. Nothing here closes the
 * dialog after leaveCommunity: onClose is only passed on to FormDialog.
 */
function LeaveDialog({ org: { id, name }, onClose }: { org: OrgDetail["org"]; onClose: () => void }) {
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
