/** Colours to choose from: a few as dots, and a picker for any other. */
import type { CSSProperties } from "react";
import "./color-swatches.css";

interface ColorSwatchProps {
  name: string;
  color: string;
  isChosen: boolean;
  onChoose: () => void;
}

export function ColorSwatch({ name, color, isChosen, onChoose }: ColorSwatchProps) {
  return (
    <button
      type="button"
      className="color-swatches-dot"
      style={{ "--swatch": color } as CSSProperties}
      aria-label={name}
      title={name}
      aria-pressed={isChosen}
      onClick={onChoose}
    />
  );
}

interface AnyColorProps {
  /** Where no words stand beside it. */
  label?: string;
  value: string;
  onColor: (color: string) => void;
}

export function AnyColor({ label, value, onColor }: AnyColorProps) {
  return (
    <input
      type="color"
      className="color-swatches-any"
      aria-label={label}
      title={label}
      value={value}
      onChange={(event) => onColor(event.target.value)}
    />
  );
}
