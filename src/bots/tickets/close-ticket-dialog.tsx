/*
 * Asks for confirmation before a ticket is closed, then posts the request through closeTicket and
 * tells its owner by onClose, which the dialog also calls when it is left without closing
 * anything.
 */
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { closeTicket } from "./tickets-api";

interface CloseTicketDialogProps {
  orgId: string;
  channelId: string;
  onClose: () => void;
}

const describeFailure = describeWith("Couldn't close the ticket. Try again.");

export default function CloseTicketDialog({ orgId, channelId, onClose }: CloseTicketDialogProps) {
  const engine = useEngine();
  const action = useAction(describeFailure);
  const close = () =>
    void action.run(async () => {
      // The order matters: a failed request throws before onClose, so the dialog stays open and
      // the action can show the text from describeFailure.
      await closeTicket(engine, orgId, channelId);
      onClose();
    });
  return (
    <FormDialog
      title="Close this ticket?"
      submit={{ label: "Close ticket", busyLabel: "Closing…", danger: true, first: true }}
      action={action}
      onSubmit={close}
      onClose={onClose}
    >
      <p>
        The channel is archived: everyone in it can still read it, nobody can post. Opening another ticket
        starts a new channel.
      </p>
    </FormDialog>
  );
}
