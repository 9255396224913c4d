/** A line for what somebody or something is called. What the service would refuse is said here first, in the same words. */
import { nameProblem } from "../../../../contract/accounts/name-rules";
import { TextField, type TextFieldProps } from "./forms";

interface NameFieldProps extends Omit<TextFieldProps, "problem"> {
  rule?: (name: string) => string | null;
}

/** Whether there has to be a name at all is the form's question. */
export function NameField({ rule = nameProblem, hint, ...field }: NameFieldProps) {
  const { value, maxLength } = field;
  const name = value.trim();
  // Whoever pastes a longer one would only find its end missing.
  const isFull = maxLength !== undefined && value.length >= maxLength;
  return (
    <TextField
      {...field}
      hint={isFull ? `Up to ${maxLength} characters.` : hint}
      problem={name ? rule(name) : null}
    />
  );
}
