import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { CancelButton } from "../../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../../application/ui/forms/forms";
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
    <ModalDialog
      title={`Leave ${name}?`}
      onClose={onClose}
      footer={
        <>
          <CancelButton />
          <button type="button" className="button danger" disabled={action.busy} onClick={leave}>
            Leave community
          </button>
        </>
      }
    >
      <p>
        You'll leave all its channels. You can come back with a new invitation, or from Discover if it's open.
      </p>
      <ErrorBanner text={action.error} />
    </ModalDialog>
  );
}
