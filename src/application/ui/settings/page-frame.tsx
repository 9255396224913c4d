/**
 * What every page of settings begins with, and how its parts follow each other. Whoever has begun to write something there
 * is asked before they leave.
 */
import { type ReactNode, useId, useRef } from "react";
import { useWrittenGuard } from "../dialogs/written-guard";
import { CardHeading } from "./settings-card";
import "./page-frame.css";

interface PageFrameProps {
  /** Beside the title. */
  picture?: ReactNode;
  /** A few words over the title. */
  eyebrow?: string;
  title: string;
  lead?: ReactNode;
  /** Stays in sight beside the page. Where there is no room for both, it comes first. */
  aside?: ReactNode;
  children: ReactNode;
}

export function PageFrame({ picture, eyebrow, title, lead, aside, children }: PageFrameProps) {
  const page = useRef<HTMLDivElement>(null);
  const guard = useWrittenGuard(page);
  return (
    <div ref={page} className={aside ? "page-frame with-aside" : "page-frame"}>
      <div className="page-frame-grid">
        <header>
          {picture}
          {eyebrow && <small>{eyebrow}</small>}
          <h1>{title}</h1>
          {lead && <p className="faint">{lead}</p>}
        </header>
        <div className="page-frame-column">{children}</div>
        {aside}
      </div>
      {guard.ui}
    </div>
  );
}

interface PageSectionProps {
  title: string;
  text?: string;
  children: ReactNode;
}

/** Cards under a common heading. */
export function PageSection({ title, text, children }: PageSectionProps) {
  const id = useId();
  return (
    <section className="page-section" aria-labelledby={id}>
      <h2 id={id}>{title}</h2>
      {text && <p className="faint">{text}</p>}
      <CardHeading value="h3">{children}</CardHeading>
    </section>
  );
}
