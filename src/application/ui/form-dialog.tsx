/** A dialog that asks for something and does it: what went wrong stands above the fields, the buttons below them. */
import { type ReactNode, useId } from "react";
import type { Action } from "./action";
import { ModalDialog } from "./dialog";
import { ErrorBanner } from "./forms";

interface FormDialogProps {
  title: string;
  subtitle?: string;
  wide?: boolean;
  /** The main button, at rest and at work. Enter in any field presses it. */
  submit: { label: string; busyLabel: string; disabled?: boolean; danger?: boolean };
  action: Pick<Action, "busy" | "error">;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

export function FormDialog({ submit, action, onSubmit, onClose, children, ...dialog }: FormDialogProps) {
  const id = useId();
  const { busy, error } = action;
  const footer = (
    <>
      <button type="button" className="button secondary" onClick={onClose}>
        Cancel
      </button>
      <button
        type="submit"
        form={id}
        className={submit.danger ? "button danger" : "button"}
        disabled={busy || submit.disabled}
      >
        {busy ? submit.busyLabel : submit.label}
      </button>
    </>
  );
  return (
    <ModalDialog {...dialog} onClose={onClose} footer={footer}>
      <form
        id={id}
        className="forms-step"
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        <ErrorBanner text={error} />
        {children}
      </form>
    </ModalDialog>
  );
}
