/** A dialog that asks for something and does it: what went wrong stands above the fields, the buttons below them. */
import { type ReactNode, useId } from "react";
import { afterAsking } from "../../navigation/leaving";
import type { Action } from "../data/action";
import { ErrorBanner, submitForm } from "../forms/forms";
import { ModalDialog } from "./dialog";
import { UnsavedChanges } from "./unsaved-changes";

interface FormButtonsProps {
  formId: string;
  /** The main button, at rest and at work. Enter in any field presses it. `first` gives it the focus. */
  submit: { label: string; busyLabel: string; disabled?: boolean; danger?: boolean; first?: boolean };
  busy: boolean;
  onClose: () => void;
}

interface FormDialogProps extends Pick<FormButtonsProps, "submit" | "onClose"> {
  title: string;
  subtitle?: string;
  wide?: boolean;
  action: Pick<Action, "busy" | "error">;
  /** It holds more than one would like to write again: who leaves it is asked first. */
  isWritten?: boolean;
  onSubmit: () => void;
  children: ReactNode;
}

export function FormDialog(props: FormDialogProps) {
  const { submit, action, isWritten = false, onSubmit, onClose, children, ...dialog } = props;
  const formId = useId();
  const leave = isWritten ? afterAsking(onClose) : onClose;
  const footer = <FormButtons {...{ formId, submit }} busy={action.busy} onClose={leave} />;
  return (
    <ModalDialog {...dialog} footer={footer} onClose={leave}>
      <UnsavedChanges active={isWritten && !action.busy} />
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
        data-autofocus={submit.first || undefined}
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
