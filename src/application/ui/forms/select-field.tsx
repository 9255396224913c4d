import { useId } from "react";
import { FormField } from "./forms";

interface SelectFieldProps<Value extends string | number> {
  label: string;
  hint?: string;
  value: Value;
  options: readonly { value: Value; label: string }[];
  disabled?: boolean;
  onValue: (value: Value) => void;
}

/** A labelled list to choose one thing from. */
export function SelectField<Value extends string | number>(props: SelectFieldProps<Value>) {
  const { label, hint, value, options, disabled, onValue } = props;
  const id = useId();
  const choose = (text: string) => {
    const chosen = options.find((option) => String(option.value) === text);
    if (chosen) onValue(chosen.value);
  };
  return (
    <FormField id={id} label={label} hint={hint}>
      <select
        id={id}
        className="select"
        aria-describedby={hint && `${id}-hint`}
        disabled={disabled}
        value={value}
        onChange={(event) => choose(event.target.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </FormField>
  );
}
