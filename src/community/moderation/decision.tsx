/** What a moderator makes of a case, and a word about it for the others. */
import { type ReactNode, useState } from "react";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import "./case-card.css";

interface DecisionProps<Outcome extends string> {
  outcomes: readonly { outcome: Outcome; label: string; icon?: ReactNode }[];
  /** Where there may be something to say. */
  noteField?: { label: string; maxLength: number };
  onDecide: (outcome: Outcome, note: string) => Promise<unknown>;
}

export function Decision<Outcome extends string>({ outcomes, noteField, onDecide }: DecisionProps<Outcome>) {
  const action = useAction();
  const [note, setNote] = useState("");
  return (
    <>
      {noteField && (
        <input
          className="input"
          dir="auto"
          // What it is for stands in the field itself: there is one on every card.
          aria-label={noteField.label}
          placeholder={noteField.label}
          maxLength={noteField.maxLength}
          value={note}
          onChange={(event) => setNote(event.target.value)}
        />
      )}
      <ErrorBanner text={action.error} />
      <div className="case-card-buttons">
        {outcomes.map(({ outcome, label, icon }) => (
          <button
            key={outcome}
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => void action.run(() => onDecide(outcome, note))}
          >
            {icon}
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
