import { Search } from "lucide-react";
import type { InputHTMLAttributes } from "react";
import "./search-field.css";

/** The service looks for no longer words. */
export const LONGEST_SEARCH = 200;

interface SearchFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "type"> {
  /** The accessible name, and what an empty field says. */
  label: string;
  value: string;
  onValue: (value: string) => void;
  small?: boolean;
}

export function SearchField({ label, value, onValue, small = false, ...input }: SearchFieldProps) {
  return (
    <label className={small ? "search-field small" : "search-field"}>
      <Search size={14} aria-hidden />
      <input
        placeholder={label}
        maxLength={LONGEST_SEARCH}
        {...input}
        type="search"
        aria-label={label}
        value={value}
        onChange={(event) => onValue(event.target.value)}
      />
    </label>
  );
}
