import { Plus } from "lucide-react";
import { intoNewFields } from "./new-fields";
import "./add-button.css";

interface AddButtonProps {
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

/** Puts another row at the end of a list that is being put together. */
export function AddButton({ label, disabled, onClick }: AddButtonProps) {
  return (
    <button
      type="button"
      className="button secondary small add-button"
      disabled={disabled}
      onClick={intoNewFields(onClick)}
    >
      <Plus size={14} aria-hidden />
      {label}
    </button>
  );
}
