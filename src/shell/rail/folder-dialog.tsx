import { useState } from "react";
import type { RailFolder } from "../../../contract/conversations/workspace-prefs";
import { cutText } from "../../../contract/text/cutting";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";

const LONGEST_NAME = 40;
const COLORS = ["#5865f2", "#22c55e", "#f59e0b", "#ef4444", "#ec4899", "#06b6d4", "#a855f7"];

/** It is saved at once, and what fails is told later. */
const SAVE = { label: "Save", busyLabel: "Save" };
const AT_REST = { busy: false, error: null };

interface FolderDialogProps {
  folder: RailFolder;
  onSave: (changed: Pick<RailFolder, "name" | "color">) => void;
  onClose: () => void;
}

export function FolderDialog({ folder, onSave, onClose }: FolderDialogProps) {
  const [name, setName] = useState(folder.name);
  const [color, setColor] = useState(folder.color);
  const save = () => {
    onSave({ name: cutText(name.trim(), LONGEST_NAME), color });
    onClose();
  };
  return (
    <FormDialog title="Folder settings" submit={SAVE} action={AT_REST} onSubmit={save} onClose={onClose}>
      <TextField
        label="Folder name"
        placeholder="Its communities' names"
        maxLength={LONGEST_NAME}
        value={name}
        onValue={setName}
        dir="auto"
        first
      />
      <fieldset className="rail-colors" aria-label="Folder colour">
        <legend className="field-label">Colour</legend>
        {[null, ...COLORS].map((option) => (
          <label key={option} title={option ?? "None"}>
            <input
              type="radio"
              name="folder-color"
              aria-label={option ?? "None"}
              style={{ background: option ?? undefined }}
              checked={option === color}
              onChange={() => setColor(option)}
            />
          </label>
        ))}
      </fieldset>
    </FormDialog>
  );
}
