/** The head of a pane that can be closed: members, details, search, a thread. */
import { X } from "lucide-react";
import type { ReactNode } from "react";
import "./pane-head.css";

interface PaneHeadProps {
  title: string;
  onClose: () => void;
  /** The accessible name of the close button, where "Close" wouldn't say what closes. */
  closeLabel?: string;
  /** Buttons before the one that closes. */
  children?: ReactNode;
}

export function PaneHead({ title, onClose, closeLabel = "Close", children }: PaneHeadProps) {
  return (
    <header className="pane-head">
      <h2 dir="auto">{title}</h2>
      {children}
      <button type="button" className="icon-button" aria-label={closeLabel} onClick={onClose}>
        <X size={18} aria-hidden />
      </button>
    </header>
  );
}
