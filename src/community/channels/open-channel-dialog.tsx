import { ModalDialog } from "../../application/ui/dialogs/dialog";

interface OpenChannelDialogProps {
  /** As people see it, such as "#board". */
  name: string;
  onClose: () => void;
  onConfirm: () => void;
}

/** Asks before what was private can be read by others. */
export function OpenChannelDialog({ name, onClose, onConfirm }: OpenChannelDialogProps) {
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={onClose}>
        Keep it private
      </button>
      <button type="button" className="button danger" onClick={onConfirm}>
        Open it
      </button>
    </>
  );
  return (
    <ModalDialog title={`Open ${name} to others?`} onClose={onClose} footer={footer}>
      <p>Everyone it's for can then read all of it, also what was said while it was private.</p>
      <p>You can make it private again, but nobody forgets what they have read by then.</p>
    </ModalDialog>
  );
}
