import type { ReactNode } from "react";
import "./activity-card.css";

interface ActivityCardProps {
  title: string;
  /** Beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

export function ActivityCard({ title, action, children }: ActivityCardProps) {
  return (
    <section className="activity-card" aria-label={title}>
      <header>
        <h2>{title}</h2>
        {action}
      </header>
      {children}
    </section>
  );
}

interface ActivityRowProps {
  icon: ReactNode;
  title: ReactNode;
  line: ReactNode;
  /** When it was, and how much is new. */
  end?: ReactNode;
  onOpen: () => void;
}

export function ActivityRow({ icon, title, line, end, onOpen }: ActivityRowProps) {
  return (
    <button type="button" className="person-row" onClick={onOpen}>
      <span className="activity-row-icon">{icon}</span>
      <span className="two-lines">
        <strong dir="auto">{title}</strong>
        <small dir="auto">{line}</small>
      </span>
      {end}
    </button>
  );
}
