import { type FormEvent, useState } from "react";
import { useAction } from "../../application/ui/action";
import { ModalDialog } from "../../application/ui/dialog";
import { ErrorBanner } from "../../application/ui/forms";
import { LONGEST_SECTION_NAME } from "../../application/workspace-prefs";

interface SectionNameDialogProps {
  title: string;
  initial: string;
  onSave: (name: string) => Promise<unknown>;
  onClose: () => void;
}

export function SectionNameDialog({ title, initial, onSave, onClose }: SectionNameDialogProps) {
  const [name, setName] = useState(initial);
  const action = useAction();
  const trimmed = name.trim();
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!trimmed) return;
    void action.run(async () => {
      await onSave(trimmed);
      onClose();
    });
  };
  return (
    <ModalDialog title={title} onClose={onClose}>
      <form className="section-name-dialog" onSubmit={save}>
        <input
          className="input"
          aria-label="Section name"
          placeholder="e.g. Projects"
          data-autofocus
          maxLength={LONGEST_SECTION_NAME}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <p className="muted">
          Sections are yours alone and follow you to every device. The server can see their names, never your
          messages.
        </p>
        <ErrorBanner text={action.error} />
        <div className="dialog-foot">
          <button type="button" className="button secondary" onClick={onClose}>
            Cancel
          </button>
          <button type="submit" className="button" disabled={!trimmed || action.busy}>
            Save
          </button>
        </div>
      </form>
    </ModalDialog>
  );
}
