/** Trying on avatar decorations. What is chosen goes into the draft of the look. */
import { useState } from "react";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { mergeStylePatch } from "../../../../contract/people/profile-style";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { CancelButton } from "../../../application/ui/dialogs/leaving-dialogs";
import { DecorationPicker } from "./decoration-picker";
import { LookSamples, type Wearer, WearerAvatar } from "./look-samples";
import { useDecorationName } from "./use-decoration-name";

/**
 * The dialog reads the look but hands back only a decoration id, so whoever opens it decides how
 * that id is merged and stored. Null is a real choice here: it stands for wearing none.
 */
interface DecorationDialogProps {
  who: Wearer;
  style: ProfileStyle;
  onApply: (decoration: string | null) => void;
  onClose: () => void;
}

export default function DecorationDialog({ who, style, onApply, onClose }: DecorationDialogProps) {
  // This takes the worn decoration as its starting value only. Picks stay local until Apply is
  // pressed, so closing the dialog leaves the draft as it was.
  const [chosen, setChosen] = useState(style.decoration);
  const name = useDecorationName(chosen);
  // The patch replaces the decoration alone, which lets the preview keep the name style, effect
  // and other parts of the look. With the starting choice picked again, the given style is used as
  // it is and Apply is disabled.
  const shown = chosen === style.decoration ? style : mergeStylePatch(style, { decoration: chosen });
  const footer = (
    <>
      <CancelButton />
      <button
        type="button"
        className="button"
        disabled={chosen === style.decoration}
        onClick={() => onApply(chosen)}
      >
        Apply
      </button>
    </>
  );
  return (
    <ModalDialog
      title="Change avatar decoration"
      width="min(1000px, 100%)"
      isWritten={chosen !== style.decoration}
      footer={footer}
      onClose={onClose}
    >
      <div className="look-fitting">
        <DecorationPicker who={who} chosen={chosen} onPick={setChosen} />
        <section className="look-fitting-preview" aria-label="Preview" aria-live="polite">
          <div className="look-fitting-face">
            <WearerAvatar who={who} style={shown} size={112} />
            <small className="faint">{chosen === null ? "No decoration" : "Decoration"}</small>
            <strong dir="auto">{name}</strong>
          </div>
          <LookSamples who={who} style={shown} time="Today at 12:00" message="Look at my new decoration" />
        </section>
      </div>
    </ModalDialog>
  );
}
