import { TextField } from "../../application/ui/forms/forms";

interface CurrentPasswordProps {
  label?: string;
  first?: boolean;
  disabled: boolean;
  value: string;
  onValue: (value: string) => void;
}

/** By which the owner shows that it is them. */
export function CurrentPassword({ label = "Current password", ...field }: CurrentPasswordProps) {
  return <TextField {...field} type="password" label={label} autoComplete="current-password" />;
}
