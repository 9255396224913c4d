import { useState } from "react";
import { LONGEST_SECTION_NAME } from "../../../contract/conversations/workspace-prefs";
import { isVisibleText } from "../../../contract/text/visible-text";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";

interface SectionNameDialogProps {
  title: string;
  initial: string;
  onSave: (name: string) => Promise<unknown>;
  onClose: () => void;
}

export function SectionNameDialog({ title, initial, onSave, onClose }: SectionNameDialogProps) {
  const [name, setName] = useState(initial);
  const action = useAction();
  const save = () =>
    action.run(async () => {
      await onSave(name.trim());
      onClose();
    });
  return (
    <FormDialog
      title={title}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: !isVisibleText(name) }}
      action={action}
      onSubmit={save}
      onClose={onClose}
    >
      <TextField
        label="Section name"
        hint="Sections are yours alone and follow you to every device. The server can see their names, never your messages."
        placeholder="e.g. Projects"
        maxLength={LONGEST_SECTION_NAME}
        value={name}
        onValue={setName}
        dir="auto"
        first
      />
    </FormDialog>
  );
}
