/** A choice between a few things that need a word of explanation each. */
import { useId } from "react";
import "./choice-cards.css";

interface ChoiceCardsProps<Id extends string> {
  label: string;
  choices: readonly { id: Id; label: string; hint?: string; disabled?: boolean }[];
  chosen: Id;
  onChoose: (id: Id) => void;
}

export function ChoiceCards<Id extends string>({ label, choices, chosen, onChoose }: ChoiceCardsProps<Id>) {
  const name = useId();
  return (
    <fieldset className="choice-cards">
      <legend className="field-label">{label}</legend>
      {choices.map(({ id, label: title, hint, disabled }) => (
        <label key={id} className="choice-cards-card">
          <input
            type="radio"
            name={name}
            aria-labelledby={`${name}-${id}`}
            aria-describedby={hint && `${name}-${id}-hint`}
            disabled={disabled}
            checked={id === chosen}
            onChange={() => onChoose(id)}
          />
          <span className="choice-cards-text">
            <strong id={`${name}-${id}`}>{title}</strong>
            {hint && <small id={`${name}-${id}-hint`}>{hint}</small>}
          </span>
        </label>
      ))}
    </fieldset>
  );
}
