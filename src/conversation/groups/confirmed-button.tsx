/** A button for what is not easily undone: it asks before it acts. */
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Action } from "../../application/ui/data/action";
import "./confirmed-button.css";

interface ConfirmedButtonProps {
  label: string;
  question: ReactNode;
  /** The button that does it. */
  confirm: string;
  action: Action;
  onConfirm: () => Promise<unknown>;
}

export function ConfirmedButton({ label, question, confirm, action, onConfirm }: ConfirmedButtonProps) {
  const [isAsking, setAsking] = useState(false);
  const wayOut = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (isAsking) wayOut.current?.focus({ preventScroll: true });
  }, [isAsking]);
  if (!isAsking) {
    return (
      <button type="button" className="button secondary small" onClick={() => setAsking(true)}>
        {label}
      </button>
    );
  }
  const act = async () => {
    await onConfirm();
    setAsking(false);
  };
  return (
    <div className="confirmed-button" role="alertdialog" aria-label={label}>
      <p>{question}</p>
      <button
        ref={wayOut}
        type="button"
        className="button secondary small"
        disabled={action.busy}
        onClick={() => setAsking(false)}
      >
        Cancel
      </button>
      <button
        type="button"
        className="button danger small"
        disabled={action.busy}
        onClick={() => void action.run(act)}
      >
        {confirm}
      </button>
    </div>
  );
}
