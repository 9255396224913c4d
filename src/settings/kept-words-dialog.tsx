/** Whoever is taken out of a community in the middle of a text for it finds the text here. */
import type { ShellDialog } from "../application/navigation/shell-dialogs";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { CancelButton } from "../application/ui/dialogs/leaving-dialogs";
import { KeptTexts } from "./kept-texts";

interface KeptWordsDialogProps extends Omit<Extract<ShellDialog, { kind: "keptWords" }>, "kind"> {
  onClose: () => void;
}

export default function KeptWordsDialog({ community, words, onClose }: KeptWordsDialogProps) {
  return (
    <ModalDialog
      title={`You were writing this for ${community}`}
      footer={<CancelButton label="Close" />}
      onClose={onClose}
    >
      <div className="forms-step">
        <p>You aren't in the community any more. This hasn't been saved, but you can still copy it.</p>
        <KeptTexts words={words} />
      </div>
    </ModalDialog>
  );
}
