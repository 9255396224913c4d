/** A line above a signed-out screen that leads to the other accounts of this browser. */
import { useState } from "react";
import { storingErrorText } from "../account/auth-error-text";
import "./account-bar.css";

interface AccountBarProps {
  text: string;
  /** On success the page is replaced. */
  choices: readonly { label: string; choose: () => Promise<void> }[];
}

export function AccountBar({ text, choices }: AccountBarProps) {
  const [problem, setProblem] = useState<string | null>(null);
  if (choices.length === 0 && !problem) return null;
  return (
    <div className="adding-account-bar">
      {text}
      {choices.map(({ label, choose }) => (
        <button
          key={label}
          type="button"
          className="button secondary small"
          onClick={() => choose().catch((error) => setProblem(storingErrorText(error)))}
        >
          {label}
        </button>
      ))}
      {problem && <strong role="alert">{problem}</strong>}
    </div>
  );
}
