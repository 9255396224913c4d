/** Two to ten short choices side by side, of which one holds. */
import { useId } from "react";
import "./option-strip.css";

interface OptionStripProps {
  label: string;
  options: readonly { value: number; label: string }[];
  /** None is checked for a value that isn't among them. */
  value: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

export function OptionStrip({ label, options, value, disabled, onChange }: OptionStripProps) {
  const name = useId();
  return (
    <div className="option-strip" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label key={option.value}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled}
            onChange={() => onChange(option.value)}
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
