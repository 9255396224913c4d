/** Stands in the composer's place: why nobody can write there yet, and what helps. */
import { Lock, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import "./closed-note.css";

interface ClosedNoteProps {
  text: string;
  Icon?: LucideIcon;
  /** The way out, and what it opens. */
  children?: ReactNode;
}

export function ClosedNote({ text, Icon = Lock, children }: ClosedNoteProps) {
  return (
    <div className="closed-note" role="note">
      <Icon size={18} aria-hidden />
      <p>{text}</p>
      {children}
    </div>
  );
}
