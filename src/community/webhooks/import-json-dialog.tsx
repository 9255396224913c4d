/*
 * Lets somebody paste a post as JSON and hands the draft read from it to the caller. On submit the
 * text goes through importPostJson: a problem stays in the dialog beside the text, while a draft
 * goes to onImport and the dialog then closes. Nothing outside the dialog changes until a read
 * succeeds.
 */
import { useState } from "react";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextArea } from "../../application/ui/forms/text-area";
import { POST_BUILDER_LIMITS, type PostDraft } from "./post-draft";
import { importPostJson } from "./post-import";
import "./import-json-dialog.css";

interface ImportJsonDialogProps {
  onImport: (draft: PostDraft) => void;
  onClose: () => void;
}

export function ImportJsonDialog({ onImport, onClose }: ImportJsonDialogProps) {
  const [json, setJson] = useState("");
  const [problem, setProblem] = useState<string | null>(null);
  const read = () => {
    const imported = importPostJson(json);
    // Leaves the dialog open with its text, so that the paste can be mended.
    if ("problem" in imported) return setProblem(imported.problem);
    onImport(imported.draft);
    onClose();
  };
  // Clears the last problem too, since that was about the text as it stood at the last submit.
  const type = (text: string) => {
    setJson(text);
    setProblem(null);
  };
  return (
    <FormDialog
      title="Import JSON"
      subtitle="Paste a webhook message: content, embeds and link buttons are read. It replaces what's in the builder."
      submit={{ label: "Import", busyLabel: "Import", disabled: !json.trim() }}
      action={{ busy: false, error: problem }}
      onSubmit={read}
      onClose={onClose}
    >
      <div className="import-json-dialog">
        <TextArea
          label="Post JSON"
          value={json}
          onValue={type}
          maxLength={POST_BUILDER_LIMITS.json}
          rows={12}
          spellCheck={false}
          dir="ltr"
          data-autofocus
        />
      </div>
    </FormDialog>
  );
}
