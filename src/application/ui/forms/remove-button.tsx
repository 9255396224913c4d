import { X } from "lucide-react";

interface RemoveButtonProps {
  /** Says what is removed. */
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

/** Takes a row out of a list that is being put together. It isn't gone before that is saved. */
export function RemoveButton({ label, disabled, onClick }: RemoveButtonProps) {
  return (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      title={label}
      disabled={disabled}
      onClick={onClick}
    >
      <X size={16} aria-hidden />
    </button>
  );
}
