interface NoteFieldProps {
  label: string;
  maxLength: number;
  value: string;
  onValue: (value: string) => void;
}

/** For other moderators. What it is for stands in the field itself: there is one on every card. */
export function NoteField({ label, maxLength, value, onValue }: NoteFieldProps) {
  return (
    <input
      className="input"
      dir="auto"
      aria-label={label}
      placeholder={label}
      maxLength={maxLength}
      value={value}
      onChange={(event) => onValue(event.target.value)}
    />
  );
}
