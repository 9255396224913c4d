import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { FormDialog } from "../../../application/ui/dialogs/form-dialog";
import { leaveCommunity } from "../../../community/members/leaving";

const describe = describeWith("Couldn't leave the community.");

interface LeaveCommunityDialogProps {
  orgId: string;
  name: string;
  onClose: () => void;
}

export function LeaveCommunityDialog({ orgId, name, onClose }: LeaveCommunityDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const leave = () =>
    void action.run(async () => {
      await leaveCommunity(engine, orgId);
      engine.notice("info", `You left ${name}.`);
      onClose();
    });
  return (
    <FormDialog
      title={`Leave ${name}?`}
      submit={{ label: "Leave community", busyLabel: "Leaving…", danger: true }}
      action={action}
      onSubmit={leave}
      onClose={onClose}
    >
      <p>
        You'll leave all its channels. You can come back with a new invitation, or from Discover if it's open.
      </p>
    </FormDialog>
  );
}
