import { type ReactNode, useCallback, useContext, useEffect, useState } from "react";
import { askBeforeLeaving, type LeaveQuestion } from "../../navigation/leaving";
import { holdPage } from "../../navigation/page-hold";
import { DialogFrame, type DialogFrameProps } from "./dialog-frame";
import { DialogQuestions } from "./leaving-dialogs";

const USUAL_WORDS = {
  title: "Discard your changes?",
  text: "What you wrote or chose here hasn't been saved.",
  stay: "Keep editing",
  leave: "Discard",
};

type LeaveWords = typeof USUAL_WORDS & Pick<DialogFrameProps, "isTranslated">;

interface UnsavedChangesProps {
  active: boolean;
  words?: Partial<LeaveWords>;
}

/**
 * Stands beside whatever can hold unsaved changes. While it does, nobody leaves the page without having been asked, or the
 * dialog around it.
 */
export function UnsavedChanges({ active, words }: UnsavedChangesProps) {
  const dialog = useContext(DialogQuestions);
  const { ask, dismiss, ui } = useLeaveQuestion(words);
  useEffect(() => {
    if (!active) return;
    const stopHolding = holdPage();
    const stopAsking = askBeforeLeaving(ask);
    dialog.add(ask);
    return () => {
      stopHolding();
      stopAsking();
      dialog.delete(ask);
      dismiss();
    };
  }, [active, ask, dismiss, dialog]);
  return ui;
}

interface LeaveQuestionPiece {
  /** It stays the same function. */
  ask: LeaveQuestion;
  dismiss: () => void;
  ui: ReactNode;
}

export function useLeaveQuestion(words?: Partial<LeaveWords>): LeaveQuestionPiece {
  const [asked, setAsked] = useState<{ leave: () => void; stay?: (() => void) | undefined } | null>(null);
  const ask = useCallback<LeaveQuestion>((leave, stay) => setAsked({ leave, stay }), []);
  const dismiss = useCallback(() => setAsked(null), []);
  // However the question ends. Whoever has left by then hears it in vain.
  useEffect(() => asked?.stay, [asked]);
  const shown: LeaveWords = { ...USUAL_WORDS, ...words };
  const discard = () => {
    // What is left may still refuse to be, and says why beneath.
    dismiss();
    asked?.leave();
  };
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={dismiss}>
        {shown.stay}
      </button>
      <button type="button" className="button danger" onClick={discard}>
        {shown.leave}
      </button>
    </>
  );
  const ui = asked && (
    <DialogFrame title={shown.title} isTranslated={shown.isTranslated} onClose={dismiss} footer={footer}>
      <p>{shown.text}</p>
    </DialogFrame>
  );
  return { ask, dismiss, ui };
}
