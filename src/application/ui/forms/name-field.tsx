/** A line for what somebody or something is called. What the service would refuse is said here first, in the same words. */
import { nameProblem } from "../../records/name-rules";
import { TextField, type TextFieldProps } from "./forms";

interface NameFieldProps extends Omit<TextFieldProps, "problem"> {
  rule?: (name: string) => string | null;
}

/** Whether there has to be a name at all is the form's question. */
export function NameField({ rule = nameProblem, ...field }: NameFieldProps) {
  const name = field.value.trim();
  return <TextField {...field} problem={name ? rule(name) : null} />;
}
