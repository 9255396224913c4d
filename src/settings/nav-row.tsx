/*
 * Draws one entry of a list as a button with icon, label and chevron, leaving what a click does to
 * the caller.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

interface NavRowProps {
  icon: ReactNode;
  label: string;
  /**
   * Sets aria-current to "page"; when false or left out, the attribute is missing.
   */
  isCurrent?: boolean;
  onClick: () => void;
}

/** A page in the list of settings. */
export function NavRow({ icon, label, isCurrent = false, onClick }: NavRowProps) {
  return (
    <button
      type="button"
      className="list-row"
      aria-current={isCurrent ? "page" : undefined}
      onClick={onClick}
    >
      {icon}
      <span className="list-row-name">{label}</span>
      <ChevronRight className="settings-chevron turns" size={16} aria-hidden />
    </button>
  );
}
