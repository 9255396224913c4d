/** A line of the details that opens a dialog. */
import { ChevronRight, type LucideIcon } from "lucide-react";
import "./details-row.css";

interface DetailsRowProps {
  /**
   * A component, not a finished element. DetailsRow renames it to Icon, because JSX reads a
   * lower-case tag as plain HTML.
   */
  icon: LucideIcon;
  title: string;
  hint: string;
  onClick: () => void;
}

/**
 * The icons are hidden from screen readers, so title and hint name the button.
 */
export function DetailsRow({ icon: Icon, title, hint, onClick }: DetailsRowProps) {
  return (
    <button type="button" className="person-row details-row" onClick={onClick}>
      <Icon size={18} aria-hidden />
      <span className="two-lines">
        <strong>{title}</strong>
        <small dir="auto">{hint}</small>
      </span>
      <ChevronRight className="turns" size={16} aria-hidden />
    </button>
  );
}
