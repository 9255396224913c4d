/**
 * For radio buttons whose answer can also be taken back, or is sent at once: the arrow keys only lead through them, and Space
 * answers. Elsewhere the browser's own do.
 */
import { type KeyboardEvent, useState } from "react";
import { isRightToLeft } from "../viewport";

interface RadioKeys {
  tabIndex: 0 | -1;
  onFocus: () => void;
  onBlur: () => void;
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => void;
}

/** For Tab, all of them are one stop: where the arrow keys have led, or else at what is chosen. */
export function useRadioKeys(ids: readonly string[], chosen: string | undefined): (id: string) => RadioKeys {
  const [focused, setFocused] = useState<string>();
  const stop = [focused, chosen].find((id) => id !== undefined && ids.includes(id)) ?? ids[0];
  return (id) => ({
    tabIndex: id === stop ? 0 : -1,
    onFocus: () => setFocused(id),
    onBlur: () => setFocused(undefined),
    onKeyDown: moveThroughRadios,
  });
}

const STEPS: Readonly<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -1, ArrowRight: 1 };

function moveThroughRadios(event: KeyboardEvent<HTMLElement>): void {
  const { currentTarget, key, altKey, ctrlKey, metaKey, shiftKey } = event;
  const step = STEPS[key];
  const group = currentTarget.closest('[role="radiogroup"]');
  if (!step || !group || altKey || ctrlKey || metaKey || shiftKey) return;
  event.preventDefault();
  event.stopPropagation();
  const radios = [...group.querySelectorAll<HTMLElement>('[role="radio"]:not(:disabled)')];
  const isTurned = isRightToLeft() && (key === "ArrowLeft" || key === "ArrowRight");
  radios.at((radios.indexOf(currentTarget) + (isTurned ? -step : step)) % radios.length)?.focus();
}
