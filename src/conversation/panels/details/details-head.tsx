/** The upper part of the details: what the conversation looks like, and the things one does with it most. */
import type { ReactNode } from "react";
import "./details-head.css";

interface DetailsHeroProps {
  picture: ReactNode;
  title: ReactNode;
  /** Lines under the title; empty ones are left out. */
  lines: readonly (string | null | undefined | false)[];
  children?: ReactNode;
}

export function DetailsHero({ picture, title, lines, children }: DetailsHeroProps) {
  return (
    <div className="details-hero">
      {picture}
      <strong dir="auto">{title}</strong>
      {lines.map(
        (line) =>
          line && (
            <span key={line} dir="auto">
              {line}
            </span>
          ),
      )}
      {children}
    </div>
  );
}

export interface DetailsAction {
  label: string;
  icon: ReactNode;
  onClick: (button: HTMLElement) => void;
  /** A switch that is on. */
  active?: boolean;
}

export function DetailsActions({ actions }: { actions: readonly DetailsAction[] }) {
  return (
    <fieldset className="details-actions" aria-label="Actions">
      {actions.map(({ label, icon, onClick, active }) => (
        <button
          key={label}
          type="button"
          aria-pressed={active}
          onClick={(event) => onClick(event.currentTarget)}
        >
          <span>{icon}</span>
          {label}
        </button>
      ))}
    </fieldset>
  );
}
