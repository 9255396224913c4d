/** Making a pin: its picture, its name and what it is for. */
import { ImagePlus } from "lucide-react";
import { useEffect, useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { FileButton } from "../../application/ui/forms/file-button";
import { TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { checkPinImage, PIN_IMAGE_RULES } from "./pin-file";
import { createCommunityPin } from "./pins-api";
import "./make-pin-dialog.css";

const SHORTEST_NAME = 2;
const PICTURE = 56;

interface MakePinDialogProps {
  orgId: string;
  onClose: () => void;
  onMade: () => void;
}

export function MakePinDialog({ orgId, onClose, onMade }: MakePinDialogProps) {
  const engine = useEngine();
  // Sending and checking are kept apart: the form follows `action`, while `checking` only blocks
  // the file button as long as a picture is being looked at.
  const action = useAction();
  const checking = useAction();
  const [file, setFile] = useState<File | null>(null);
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  // Spreading counts whole characters where length would count UTF-16 units: a single emoji may
  // have length 2 but counts as 1 here, which is too short.
  const isReady = file !== null && [...name.trim()].length >= SHORTEST_NAME;
  const pick = async (picked: File) => {
    const problem = await checkPinImage(picked);
    // Null clears the complaint about an earlier picture.
    action.setError(problem);
    // A picture that fails also removes the good one chosen before, so the form can't send
    // something other than what was picked last.
    setFile(problem === null ? picked : null);
  };
  const make = async () => {
    // Tells the type checker that there is a file; isReady has already made sure of it.
    if (!file) return;
    const bytes = new Uint8Array(await file.arrayBuffer());
    // Name and description go as typed; createCommunityPin trims them.
    await createCommunityPin(engine, orgId, { name, description, bytes });
    // Reached only when the pin was made. A failure leaves through action.run, and the dialog
    // stays open with what was written.
    onMade();
  };
  // Submitting checks isReady again, so a form that isn't complete sends nothing even if it is
  // submitted without the button.
  return (
    <FormDialog
      title="Make a pin"
      submit={{ label: "Make pin", busyLabel: "Making…", disabled: !isReady }}
      action={action}
      isWritten={file !== null}
      onSubmit={() => isReady && void action.run(make)}
      onClose={onClose}
    >
      <div className="make-pin-dialog-picture">
        {file ? <FilePicture file={file} /> : <ImagePlus size={24} aria-hidden />}
        <div>
          <FileButton
            accept={PIN_IMAGE_RULES.types.join()}
            disabled={action.busy || checking.busy}
            onFile={(picked) => void checking.run(() => pick(picked))}
          >
            {file ? "Choose another image" : "Choose an image"}
          </FileButton>
          <p className="field-hint">
            A square PNG, WebP or GIF, 64 to 512 px (128 × 128 works well), up to 512 KB. GIFs stay animated.
          </p>
        </div>
      </div>
      <NameField
        label="Name"
        dir="auto"
        maxLength={32}
        placeholder="Top helper"
        value={name}
        onValue={setName}
      />
      <TextField
        label="What it's for (optional)"
        dir="auto"
        maxLength={120}
        placeholder="Answered 100 questions in #help"
        value={description}
        onValue={setDescription}
      />
    </FormDialog>
  );
}

function FilePicture({ file }: { file: File }) {
  // Undefined for the first render, as the address is made in the effect; until then nothing is
  // drawn.
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(file);
    setUrl(made);
    // Runs when another file is chosen and when the picture goes away. Without it, the browser
    // would hold on to each chosen file until the page is left.
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return url && <img src={url} width={PICTURE} height={PICTURE} alt="The chosen pin" />;
}
