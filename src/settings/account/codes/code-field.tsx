import { TextField } from "../../../application/ui/forms/forms";
import "./code-field.css";

interface CodeFieldProps {
  label: string;
  first?: boolean;
  maxLength?: number;
  /** It has nothing but digits. */
  isNumeric?: boolean;
  disabled: boolean;
  value: string;
  onValue: (value: string) => void;
}

/** For a code that was sent, or that another device shows. */
export function CodeField({ isNumeric, ...field }: CodeFieldProps) {
  return (
    <div className="code-field">
      <TextField
        {...field}
        dir="ltr"
        inputMode={isNumeric ? "numeric" : undefined}
        autoComplete="one-time-code"
        autoCapitalize="characters"
        spellCheck={false}
      />
    </div>
  );
}
