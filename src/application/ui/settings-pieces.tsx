/** What the pages of a community's settings are made of. */
import type { ReactNode } from "react";
import "./settings-pieces.css";

interface CardProps {
  title: string;
  sub?: string;
  /** Beside the title. */
  actions?: ReactNode;
  children?: ReactNode;
}

export function Card({ title, sub, actions, children }: CardProps) {
  return (
    <section className="card settings-pieces-card" aria-label={title}>
      <header>
        <div>
          <h3>{title}</h3>
          {sub && <p className="faint">{sub}</p>}
        </div>
        {actions}
      </header>
      {children}
    </section>
  );
}
