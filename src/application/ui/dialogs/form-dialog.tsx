/** A dialog that asks for something and does it: what went wrong stands above the fields, the buttons below them. */
import { type ReactNode, useId } from "react";
import type { Action } from "../data/action";
import { ErrorBanner, submitForm } from "../forms/forms";
import { ModalDialog } from "./dialog";
import { CancelButton } from "./leaving-dialogs";

interface FormButtonsProps {
  formId: string;
  /**
   * The main button, at rest and at work. Enter in any field presses it. Where no field takes the focus, it is as with a
   * question: the button has it, and a red one only with `first`.
   */
  submit: { label: string; busyLabel: string; disabled?: boolean; danger?: boolean; first?: boolean };
  busy: boolean;
}

interface FormDialogProps extends Pick<FormButtonsProps, "submit"> {
  title: string;
  subtitle?: string;
  wide?: boolean;
  action: Pick<Action, "busy" | "error">;
  /** It holds more than its fields can tell. */
  isWritten?: boolean;
  /** What must be decided before it can be done. */
  question?: ReactNode;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

export function FormDialog({ submit, action, question, onSubmit, children, ...dialog }: FormDialogProps) {
  const formId = useId();
  const footer = (
    <>
      {question}
      <FormButtons {...{ formId, submit }} busy={action.busy} />
    </>
  );
  return (
    <ModalDialog {...dialog} footer={footer}>
      <DialogForm id={formId} error={action.error} onSubmit={onSubmit}>
        {children}
      </DialogForm>
    </ModalDialog>
  );
}

/** At the foot of a dialog, outside of the form that they belong to. */
export function FormButtons({ formId, submit, busy }: FormButtonsProps) {
  const { danger = false, first = !danger } = submit;
  return (
    <>
      <CancelButton first={!first} />
      <button
        type="submit"
        form={formId}
        className={danger ? "button danger" : "button"}
        data-autofocus={first || undefined}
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
    <form id={id} className="forms-step" noValidate onSubmit={(event) => submitForm(event, onSubmit)}>
      <ErrorBanner text={error} />
      {children}
    </form>
  );
}
