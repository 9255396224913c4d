/** A value on a line: a volume, or the place in a recording. */
import type { CSSProperties, KeyboardEvent } from "react";
import { arrowTowards } from "../menus/menu-behaviour";
import "./slider.css";

interface SliderProps {
  /** The accessible name. */
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  /** How far an arrow key leads, where the pointer goes in steps too small for it. */
  keyStep?: number;
  /** The value in words, where the number alone says little: "0:12 of 1:30". */
  valueText?: string;
  disabled?: boolean;
  onValue: (value: number) => void;
}

export function Slider(props: SliderProps) {
  const { label, value, min = 0, max, step, keyStep = 0, valueText, disabled, onValue } = props;
  const share = max > min ? ((value - min) / (max - min)) * 100 : 0;
  const pressKey = (event: KeyboardEvent) => {
    const by = keyStep * directionOf(event);
    // A space would scroll it out of sight.
    if (by || event.key === " ") event.preventDefault();
    if (by) onValue(Math.min(max, Math.max(min, value + by)));
  };
  return (
    <input
      type="range"
      className="slider"
      style={{ "--slider-at": `${share}%` } as CSSProperties}
      aria-label={label}
      aria-valuetext={valueText}
      {...{ min, max, step, value, disabled }}
      onChange={(event) => onValue(event.target.valueAsNumber)}
      onKeyDown={pressKey}
    />
  );
}

function directionOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): number {
  if (altKey || ctrlKey || metaKey || shiftKey) return 0;
  const directions = { ArrowUp: 1, ArrowDown: -1, [arrowTowards("end")]: 1, [arrowTowards("start")]: -1 };
  return directions[key] ?? 0;
}
