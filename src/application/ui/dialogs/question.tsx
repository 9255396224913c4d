/** Asks before something that isn't easily undone. */
import type { ReactNode } from "react";
import { ModalDialog } from "./dialog";
import { useOwnDialog } from "./own-dialog";

interface Question {
  title: string;
  text?: string;
  /** The button that does it. */
  confirm: string;
  danger?: boolean;
}

export function useQuestion(): { ask: (question: Question, act: () => void) => void; ui: ReactNode } {
  const { show, ui } = useOwnDialog();
  const ask = ({ title, text, confirm, danger }: Question, act: () => void) =>
    show((onClose) => {
      const agree = () => {
        onClose();
        act();
      };
      const footer = (
        <>
          <button type="button" className="button secondary" onClick={onClose}>
            Cancel
          </button>
          <button
            type="button"
            className={danger ? "button danger" : "button"}
            data-autofocus
            onClick={agree}
          >
            {confirm}
          </button>
        </>
      );
      return (
        <ModalDialog title={title} footer={footer} onClose={onClose}>
          {text && <p>{text}</p>}
        </ModalDialog>
      );
    });
  return { ask, ui };
}
