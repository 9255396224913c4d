/** A round button of the call's bar. Its name shows beside it. */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import "./call-button.css";

interface CallButtonProps {
  icon: LucideIcon;
  label: string;
  title?: string;
  /** For a button that stays pressed, such as the one of an open list. */
  pressed?: boolean;
  className?: "on" | "warning" | "hang-up";
  disabled?: boolean;
  onClick: () => void;
  /** On the corner of the button. */
  children?: ReactNode;
}

export function CallButton(props: CallButtonProps) {
  const { icon: Icon, label, title, pressed, className, disabled, onClick, children } = props;
  return (
    <button
      type="button"
      className={["icon-button call-button", className].filter(Boolean).join(" ")}
      aria-label={label}
      aria-pressed={pressed}
      title={title}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon size={22} aria-hidden />
      {children}
    </button>
  );
}
