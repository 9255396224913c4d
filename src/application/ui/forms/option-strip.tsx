/** Two to ten short choices side by side, of which one holds. */
import { useId } from "react";
import "./option-strip.css";

interface OptionStripProps<Value extends string | number> {
  label: string;
  /** `name` says to those who listen what a picture stands for. */
  options: readonly { value: Value; label: string; name?: string }[];
  /** None is checked for a value that isn't among them. */
  value: Value;
  onChange: (value: Value) => void;
}

export function OptionStrip<Value extends string | number>(props: OptionStripProps<Value>) {
  const { label, options, value, onChange } = props;
  const name = useId();
  return (
    <div className="option-strip" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            aria-label={option.name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
