import { type TextareaHTMLAttributes, useId } from "react";
import { FormField } from "./forms";
import "./text-area.css";

interface TextAreaProps extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, "value"> {
  label: string;
  hint?: string;
  value: string;
  onValue: (value: string) => void;
}

/** A labelled text of several lines. */
export function TextArea({ label, hint, value, onValue, ...area }: TextAreaProps) {
  const id = useId();
  return (
    <FormField id={id} label={label} hint={hint}>
      <textarea
        dir="auto"
        {...area}
        id={id}
        className="input text-area"
        aria-describedby={hint && `${id}-hint`}
        value={value}
        onChange={(event) => onValue(event.target.value)}
      />
    </FormField>
  );
}
