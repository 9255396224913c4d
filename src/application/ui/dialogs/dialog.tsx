/** Every modal dialog. Whoever has written or chosen something in it is asked before it goes. */
import { useRef, useState } from "react";
import { useText } from "../../../i18n/text";
import { type LeaveQuestion, wasLedOn } from "../../navigation/leaving";
import { useEngineIfAny } from "../../state/engine-context";
import { workIn } from "../data/action";
import { DialogFrame, type DialogFrameProps } from "./dialog-frame";
import { DialogQuestions } from "./leaving-dialogs";
import { useWrittenGuard } from "./written-guard";

/** What is over by then needs no word. */
const SOON_MS = 1000;

interface ModalDialogProps extends Omit<DialogFrameProps, "element" | "onLeave" | "onMove"> {
  /** It holds more than its fields can tell, such as what was picked from a list or written in an earlier step. */
  isWritten?: boolean;
}

export function ModalDialog({ isWritten, ...frame }: ModalDialogProps) {
  const { onClose, staysOnMoves } = frame;
  const engine = useEngineIfAny();
  const text = useText();
  const element = useRef<HTMLDivElement>(null);
  const [questions] = useState(() => new Set<LeaveQuestion>());
  const guard = useWrittenGuard(element, { withChoices: true, isWritten, staysOnMoves });
  const tellWhatGoesOn = () => {
    const work = workIn(element.current);
    if (work?.onLeaving !== "goesOn") return;
    setTimeout(() => work.over.aborted || engine?.notice("info", text("leave_goes_on_told")), SOON_MS);
  };
  const leave = () => {
    const question = guard.isHeld() ? guard.ask : [...questions].at(-1);
    if (question) return question(onClose);
    // What saves itself when its field is left does so while there is still somebody to hear how it went.
    const { activeElement: focused } = document;
    if (focused instanceof HTMLInputElement && focused.matches("[data-unmissed]")) focused.blur();
    tellWhatGoesOn();
    onClose();
  };
  const move = () => {
    const { activeElement: focused } = document;
    // Nobody is asked about a search, but who is in the middle of one goes on with it.
    const isSearching = focused instanceof HTMLInputElement && focused.value !== "";
    const isInUse = isSearching && element.current?.contains(focused) === true;
    const isHeld = guard.isHeld() || questions.size > 0 || isInUse;
    if (!wasLedOn() || !isHeld) onClose();
  };
  return (
    <DialogQuestions value={questions}>
      <DialogFrame {...frame} element={element} onLeave={leave} onMove={move} />
      {guard.ui}
    </DialogQuestions>
  );
}
