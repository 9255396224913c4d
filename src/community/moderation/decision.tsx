/** What a moderator makes of a case, and a word about it for the others. */
import { type ReactNode, useState } from "react";
import { ApiError } from "../../application/api/api";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { UnsavedChanges } from "../../application/ui/dialogs/unsaved-changes";
import { ErrorBanner } from "../../application/ui/forms/forms";
import "./case-card.css";

export interface CaseNote {
  text: string;
  setText: (text: string) => void;
}

/** What is written about each case. It stays while one looks at other cases, and is asked about before one leaves. */
export function useCaseNotes(): { noteOn: (caseId: string) => CaseNote; guard: ReactNode } {
  const [notes, setNotes] = useState<ReadonlyMap<string, string>>(new Map());
  const isWritten = [...notes.values()].some((text) => text.trim() !== "");
  return {
    noteOn: (caseId) => ({
      text: notes.get(caseId) ?? "",
      setText: (text) => setNotes((known) => new Map(known).set(caseId, text)),
    }),
    guard: <UnsavedChanges active={isWritten} />,
  };
}

interface DecisionProps<Outcome extends string> {
  outcomes: readonly { outcome: Outcome; label: string; icon?: ReactNode }[];
  /** Where there may be something to say. */
  note?: CaseNote & { label: string; maxLength: number };
  onDecide: (outcome: Outcome, note: string) => Promise<unknown>;
  /** Whether it was theirs or that of somebody who was faster. */
  onDecided: () => void;
}

export function Decision<Outcome extends string>(props: DecisionProps<Outcome>) {
  const { outcomes, note, onDecide, onDecided } = props;
  const engine = useEngine();
  const action = useAction();
  const decide = async (outcome: Outcome) => {
    try {
      await onDecide(outcome, note?.text ?? "");
      note?.setText("");
    } catch (error) {
      if (!(error instanceof ApiError) || error.code !== "already_handled") throw error;
      // The case leaves the list, and which answer counts is said where it stays.
      engine.notice("error", error.message);
    }
    onDecided();
  };
  return (
    <>
      {note && (
        <input
          className="input"
          dir="auto"
          // What it is for stands in the field itself: there is one on every card.
          aria-label={note.label}
          placeholder={note.label}
          maxLength={note.maxLength}
          value={note.text}
          onChange={(event) => note.setText(event.target.value)}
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
            onClick={() => void action.run(() => decide(outcome))}
          >
            {icon}
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
