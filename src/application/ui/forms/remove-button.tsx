import { X } from "lucide-react";

interface RemoveButtonProps {
  /** Says what is removed. */
  label: string;
  onClick: () => void;
}

/** Takes a row out of a list that is being put together. */
export function RemoveButton({ label, onClick }: RemoveButtonProps) {
  return (
    <button type="button" className="icon-button" aria-label={label} title={label} onClick={onClick}>
      <X size={16} aria-hidden />
    </button>
  );
}
