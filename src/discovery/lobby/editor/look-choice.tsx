/*
 * Draws a labelled group of buttons for picking one value from a fixed list, with aria-pressed
 * marking the current one. It holds no state: a click only hands the value to onChange, and the
 * mark moves once the parent passes the new value back.
 */
import type { ReactNode } from "react";
import type { LookChoice } from "../lobby-look";
import "./look-choice.css";

interface LobbyChoiceFieldProps<Value extends string> {
  label: string;
  choices: readonly LookChoice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** Shows what the choice looks like. */
  picture?: (value: Value) => ReactNode;
}

/** A few choices side by side, each seen before it is made. */
export function LobbyChoiceField<Value extends string>(props: LobbyChoiceFieldProps<Value>) {
  const { label, choices, value, onChange, picture } = props;
  // One choice with a hint is enough to make the whole group large, so its buttons keep a common
  // form.
  const isLarge = choices.some(({ hint }) => hint);
  return (
    <fieldset className={isLarge ? "look-choice large" : "look-choice"}>
      <legend className="field-label">{label}</legend>
      <div>
        {choices.map((choice) => (
          <button
            key={choice.value}
            type="button"
            aria-pressed={choice.value === value}
            onClick={() => onChange(choice.value)}
          >
            {picture?.(choice.value)}
            <span>{choice.label}</span>
            {choice.hint && <small>{choice.hint}</small>}
          </button>
        ))}
      </div>
    </fieldset>
  );
}
