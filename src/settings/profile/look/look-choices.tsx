/** Things to wear side by side, each drawn as it will look. */
import { type ReactNode, useId } from "react";
import "./look-choices.css";

interface LookChoicesProps {
  label: string;
  /**
   * Shown beneath the choices; an absent or empty note adds no element.
   */
  note?: string;
  children?: ReactNode;
}

export function LookChoices({ label, note, children }: LookChoicesProps) {
  // A generated id ties the visible label to its group. A fixed one would clash as soon as two
  // groups stand on the same page.
  const id = useId();
  return (
    <fieldset className="look-choices" aria-labelledby={id}>
      <strong id={id}>{label}</strong>
      {children && <div className="look-choices-row">{children}</div>}
      {note && <small>{note}</small>}
    </fieldset>
  );
}

interface LookTileProps {
  pressed: boolean;
  onPress: () => void;
  /** Of a tile that shows no words, or only a sample of letters. */
  title?: string;
  children: ReactNode;
}

/**
 * A title serves as both tooltip and accessible name, where it replaces the tile's content for
 * screen readers. Without one, the name comes from the words inside, so a tile that shows only a
 * swatch needs it.
 */
export function LookTile({ pressed, onPress, title, children }: LookTileProps) {
  return (
    <button
      type="button"
      className="look-tile"
      aria-pressed={pressed}
      aria-label={title}
      title={title}
      onClick={onPress}
    >
      {children}
    </button>
  );
}

/**
 * One `Key` type links the options, the value and the callback, so a key that the caller's state
 * doesn't know is caught by the type checker.
 */
interface SegmentedChipsProps<Key extends string> {
  label: string;
  options: readonly (readonly [Key, string])[];
  value: Key;
  onChange: (key: Key) => void;
}

/**
 * The chips hold no state: a press only reports its key, and the pressed mark moves once the
 * caller passes the new value.
 */
export function SegmentedChips<Key extends string>(props: SegmentedChipsProps<Key>) {
  const { label, options, value, onChange } = props;
  return (
    <fieldset className="look-chips" aria-label={label}>
      {options.map(([key, text]) => (
        <button
          key={key}
          type="button"
          className="chip"
          aria-pressed={key === value}
          onClick={() => onChange(key)}
        >
          {text}
        </button>
      ))}
    </fieldset>
  );
}
