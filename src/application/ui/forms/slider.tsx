/** A value on a line: a volume, or the place in a recording. */
import type { CSSProperties } from "react";
import "./slider.css";

interface SliderProps {
  /** The accessible name. */
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  /** The value in words, where the number alone says little: "0:12 of 1:30". */
  valueText?: string;
  disabled?: boolean;
  onValue: (value: number) => void;
}

export function Slider({ label, value, min = 0, max, step, valueText, disabled, onValue }: SliderProps) {
  const share = max > min ? ((value - min) / (max - min)) * 100 : 0;
  return (
    <input
      type="range"
      className="slider"
      style={{ "--slider-at": `${share}%` } as CSSProperties}
      aria-label={label}
      aria-valuetext={valueText}
      {...{ min, max, step, value, disabled }}
      onChange={(event) => onValue(event.target.valueAsNumber)}
    />
  );
}
