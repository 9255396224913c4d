import { useMemo } from "react";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import type { LongTextProps } from "./long-text";
import { textPortions } from "./text-portions";
import "./long-text-dialog.css";

/** Only the portions in sight are laid out. */
export default function LongTextDialog(props: LongTextProps & { onClose: () => void }) {
  const { text, draw, elementsIn, onClose } = props;
  const portions = useMemo(() => textPortions(text, elementsIn), [text, elementsIn]);
  return (
    <ModalDialog title="Whole text" onClose={onClose} wide>
      <div className="long-text-dialog" dir="auto">
        {portions.map((portion, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the portions of a text keep their places
          <div key={index}>{draw(portion)}</div>
        ))}
      </div>
    </ModalDialog>
  );
}
