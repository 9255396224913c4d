/** The line that a file, a sound or a voice message is inside a message. */
import type { ReactNode } from "react";
import "./attachment-row.css";

interface AttachmentRowProps {
  /** Of a sound, which the message's menu offers to save. */
  soundId?: string;
  /** For a row that is more than one button. */
  label?: string;
  children: ReactNode;
  /** Below the line. */
  note?: ReactNode;
}

export function AttachmentRow({ soundId, label, children, note }: AttachmentRowProps) {
  return (
    <fieldset className="attachment-row" data-sound={soundId} aria-label={label}>
      <div className="attachment-row-line">{children}</div>
      {note}
    </fieldset>
  );
}

interface AttachmentButtonProps {
  label: string;
  icon: ReactNode;
  title: string;
  detail: ReactNode;
  /** What pressing it does. */
  action?: ReactNode;
  disabled?: boolean;
  onClick: () => void;
}

/** Fills the line. */
export function AttachmentButton({ label, icon, title, detail, action, ...button }: AttachmentButtonProps) {
  return (
    <button type="button" className="attachment-row-button" aria-label={label} {...button}>
      <span className="icon-tile">{icon}</span>
      <span className="two-lines">
        <strong dir="auto">{title}</strong>
        <small>{detail}</small>
      </span>
      {action}
    </button>
  );
}

interface PlayButtonProps {
  label: string;
  isPlaying: boolean;
  icon: ReactNode;
  onClick: () => void;
}

/** The accent belongs to the one that plays. */
export function PlayButton({ label, isPlaying, icon, onClick }: PlayButtonProps) {
  return (
    <button
      type="button"
      className={isPlaying ? "attachment-row-play playing" : "attachment-row-play"}
      aria-label={label}
      onClick={onClick}
    >
      {icon}
    </button>
  );
}
