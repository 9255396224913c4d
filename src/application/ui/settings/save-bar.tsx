/** The foot of what is saved as a whole. While something isn't saved, it stays in sight over the page. */
import { type ReactNode, useEffect } from "react";
import { UnsavedChanges } from "../dialogs/unsaved-changes";
import { ErrorBanner } from "../forms/forms";
import "./save-bar.css";

export interface SaveWords {
  unsaved: string;
  discard: string;
  save: string;
  saving: string;
  /** To whoever leaves with unsaved changes. */
  leaving?: string;
}

interface SaveBarProps {
  words: SaveWords;
  isDirty: boolean;
  busy: boolean;
  error: string | null;
  /** For a moment after a save. */
  isSaved?: boolean;
  /** Something must be mended or decided first. */
  isHeld?: boolean;
  onSave: () => void;
  onDiscard: () => void;
  /** What must be decided, and further buttons. */
  question?: ReactNode;
  children?: ReactNode;
}

export function SaveBar(props: SaveBarProps) {
  const { words, isDirty, busy, error, isSaved, isHeld, onSave, onDiscard, question, children } = props;
  // It appears over the very field that is being typed in, where that stands at the lower edge.
  useEffect(() => {
    if (isDirty) document.activeElement?.scrollIntoView({ block: "nearest" });
  }, [isDirty]);
  return (
    <div className={isDirty ? "save-bar dirty" : "save-bar"}>
      {question}
      <ErrorBanner text={error} />
      <div className="save-bar-line">
        <span className="save-bar-status" role="status">
          {isDirty && words.unsaved}
        </span>
        <span className="save-bar-buttons">
          {children}
          <button
            type="button"
            className="button secondary small"
            disabled={busy || !isDirty}
            onClick={onDiscard}
          >
            {words.discard}
          </button>
          {/* In a form Enter presses it. It takes the accent with the first change. */}
          <button
            type="submit"
            className={isDirty ? "button small" : "button secondary small"}
            disabled={busy || !isDirty || isHeld}
            onClick={onSave}
          >
            {busy ? words.saving : isSaved && !isDirty ? "Saved" : words.save}
          </button>
        </span>
      </div>
      <UnsavedChanges
        active={isDirty}
        words={words.leaving === undefined ? undefined : { title: words.leaving }}
      />
    </div>
  );
}
