/** A colour for a community: one of a few that go well with the app, any other, or none. */
import { useId, useState } from "react";
import { isHexColor } from "../../application/ui/colors";
import { AnyColor, ColorSwatch } from "../../application/ui/forms/color-swatches";
import { ACCENT_PALETTE } from "./accent";
import "./color-choice.css";

/** Where the picker begins that any colour can be chosen with. */
const FIRST_SHOWN = "#3a5bd9";

interface ColorChoiceProps {
  label: string;
  /** What the controls are called: for no colour, for any, and for one that is typed. */
  words: { none: string; any: string; typed: string };
  /** As it was typed; empty for none. */
  text: string;
  onText: (text: string) => void;
}

export function ColorChoice({ label, words, text, onText }: ColorChoiceProps) {
  const id = useId();
  const color = colorOf(text);
  const isReadable = color !== undefined;
  return (
    <fieldset className="field" aria-label={label}>
      <span className="field-label">{label}</span>
      <div className="color-choice">
        {[{ name: words.none, color: "" }, ...ACCENT_PALETTE].map(({ name, color: value }) => (
          <ColorSwatch
            key={name}
            name={name}
            color={value}
            isChosen={isReadable && (color ?? "") === value}
            onChoose={() => onText(value)}
          />
        ))}
        <AnyColor label={words.any} value={color ?? FIRST_SHOWN} onColor={onText} />
        <input
          className="input"
          dir="ltr"
          aria-label={words.typed}
          aria-describedby={isReadable ? undefined : id}
          placeholder="#22d3ee"
          maxLength={7}
          autoComplete="off"
          spellCheck={false}
          value={text}
          onChange={(event) => onText(event.target.value.trim())}
        />
      </div>
      {!isReadable && (
        <p id={id} className="field-hint" role="alert">
          Use six hex digits, like #22d3ee.
        </p>
      )}
    </fieldset>
  );
}

/** Null for none, and nothing for a text that is no colour. */
export function colorOf(text: string): string | null | undefined {
  if (text === "") return null;
  return isHexColor(text) ? text.toLowerCase() : undefined;
}

/** The last colour that could be read: a preview doesn't flicker while somebody types the next. */
export function useShownColor(text: string): string | null {
  const color = colorOf(text);
  const [shown, setShown] = useState(color ?? null);
  if (color !== undefined && color !== shown) setShown(color);
  return color === undefined ? shown : color;
}
