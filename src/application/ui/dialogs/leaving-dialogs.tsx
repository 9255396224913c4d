/** The ways out of a dialog. Whatever stands in it leaves by them, so that nobody is asked past what they wrote. */
import { X } from "lucide-react";
import { createContext, useContext } from "react";
import { useSharedText } from "../../../i18n/one-language";
import type { LeaveQuestion } from "../../navigation/leaving";

export const LeaveDialog = createContext<() => void>(() => {});

/** What the parts of a dialog ask before it goes. */
export const DialogQuestions = createContext<Set<LeaveQuestion>>(new Set());

/** Also for dialogs with a head of their own. */
export function CloseButton({ label }: { label?: string }) {
  const text = useSharedText();
  const leave = useContext(LeaveDialog);
  return (
    <button type="button" className="icon-button" aria-label={label ?? text("common_close")} onClick={leave}>
      <X size={18} aria-hidden />
    </button>
  );
}

interface CancelButtonProps {
  label?: string;
  disabled?: boolean;
  /** It has the focus. */
  first?: boolean;
}

/** Stands in the foot. */
export function CancelButton({ label, disabled, first }: CancelButtonProps) {
  const text = useSharedText();
  const leave = useContext(LeaveDialog);
  return (
    <button
      type="button"
      className="button secondary"
      data-autofocus={first || undefined}
      disabled={disabled}
      onClick={leave}
    >
      {label ?? text("common_cancel")}
    </button>
  );
}
