/** A dialog that asks for something and does it: what went wrong stands above the fields, the buttons below them. */
import { type ReactNode, useId } from "react";
import type { Action } from "../data/action";
import { ErrorBanner } from "../forms/forms";
import { ModalDialog } from "./dialog";

interface FormButtonsProps {
  formId: string;
  /** The main button, at rest and at work. Enter in any field presses it. */
  submit: { label: string; busyLabel: string; disabled?: boolean; danger?: boolean };
  busy: boolean;
  onClose: () => void;
}

interface FormDialogProps extends Pick<FormButtonsProps, "submit" | "onClose"> {
  title: string;
  subtitle?: string;
  wide?: boolean;
  action: Pick<Action, "busy" | "error">;
  onSubmit: () => void;
  children: ReactNode;
}

export function FormDialog({ submit, action, onSubmit, onClose, children, ...dialog }: FormDialogProps) {
  const formId = useId();
  const footer = <FormButtons {...{ formId, submit, onClose }} busy={action.busy} />;
  return (
    <ModalDialog {...dialog} onClose={onClose} footer={footer}>
      <DialogForm id={formId} error={action.error} onSubmit={onSubmit}>
        {children}
      </DialogForm>
    </ModalDialog>
  );
}

/** At the foot of a dialog, outside of the form that they belong to. */
export function FormButtons({ formId, submit, busy, onClose }: FormButtonsProps) {
  return (
    <>
      <button type="button" className="button secondary" onClick={onClose}>
        Cancel
      </button>
      <button
        type="submit"
        form={formId}
        className={submit.danger ? "button danger" : "button"}
        disabled={busy || submit.disabled}
      >
        {busy ? submit.busyLabel : submit.label}
      </button>
    </>
  );
}

interface DialogFormProps {
  id: string;
  error: string | null;
  onSubmit: () => void;
  children: ReactNode;
}

export function DialogForm({ id, error, onSubmit, children }: DialogFormProps) {
  return (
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
  );
}
