/** What belongs together on a page of settings: lines with a hairline between them, or under a title whatever it needs. */
import { createContext, type ReactNode, useContext } from "react";
import "./settings-card.css";

/** Under a common heading the cards have theirs one level below it. */
export const CardHeading = createContext<"h2" | "h3">("h2");

interface CardProps {
  title?: string;
  sub?: ReactNode;
  /** Beside the title. */
  actions?: ReactNode;
  /** What it does can't be taken back. */
  danger?: boolean;
  children?: ReactNode;
}

export function Card({ title, sub, actions, danger, children }: CardProps) {
  const Heading = useContext(CardHeading);
  const className = danger ? "settings-card danger" : "settings-card";
  if (!title) return <div className={className}>{children}</div>;
  return (
    <section className={`${className} titled`} aria-label={title}>
      <header className={sub ? "described" : undefined}>
        <div>
          <Heading>{title}</Heading>
          {sub && <p className="faint">{sub}</p>}
        </div>
        {actions}
      </header>
      {children}
    </section>
  );
}

/** Fields side by side, as many as there is room for. */
export function Fields({ children }: { children: ReactNode }) {
  return <div className="settings-card-fields">{children}</div>;
}
