import { deleteForEveryone } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";

export function DeleteDialog({ message, onClose }: { message: LocalMessage; onClose: () => void }) {
  const engine = useEngine();
  const hasFailed = message.status === "FAILED";
  const remove = () => {
    onClose();
    void deleteForEveryone(engine, message, !message.outgoing);
  };
  return (
    <ModalDialog
      title={hasFailed ? "Delete this message?" : "Delete this message for everyone?"}
      onClose={onClose}
      footer={
        <>
          <CancelButton />
          <button type="button" className="button danger" data-autofocus onClick={remove}>
            Delete
          </button>
        </>
      }
    >
      <p>
        {hasFailed
          ? "It was never sent. What you wrote can't be brought back."
          : "It's removed for everyone in the conversation, on every device."}
      </p>
    </ModalDialog>
  );
}
