/** Asks before something that isn't easily undone. Enter does it, unless its button is red: then Enter leaves it as it is. */
import type { ReactNode } from "react";
import { DialogFrame } from "./dialog-frame";
import { CancelButton } from "./leaving-dialogs";
import { useOwnDialog } from "./own-dialog";

export interface Question {
  title: string;
  text?: string;
  /** The button that does it. */
  confirm: string;
  danger?: boolean;
  /** It has the focus though it is red. */
  first?: boolean;
}

interface QuestionDialogProps extends Question {
  onAgree: () => void;
  onClose: () => void;
}

export function QuestionDialog({
  title,
  text,
  confirm,
  danger = false,
  first = !danger,
  onAgree,
  onClose,
}: QuestionDialogProps) {
  const agree = () => {
    onClose();
    onAgree();
  };
  const footer = (
    <>
      <CancelButton first={!first} />
      <button
        type="button"
        className={danger ? "button danger" : "button"}
        data-autofocus={first || undefined}
        onClick={agree}
      >
        {confirm}
      </button>
    </>
  );
  return (
    <DialogFrame title={title} footer={footer} onClose={onClose}>
      {text && <p>{text}</p>}
    </DialogFrame>
  );
}

export function useQuestion(): { ask: (question: Question, act: () => void) => void; ui: ReactNode } {
  const { show, ui } = useOwnDialog();
  const ask = (question: Question, act: () => void) =>
    show((onClose) => <QuestionDialog {...question} onAgree={act} onClose={onClose} />);
  return { ask, ui };
}
