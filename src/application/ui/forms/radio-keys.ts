import type { KeyboardEvent } from "react";
import { isRightToLeft } from "../viewport";

const STEPS: Readonly<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -1, ArrowRight: 1 };

/**
 * For radio buttons whose answer can also be taken back, or is sent at once: the arrow keys only lead through them, and Space
 * answers. Elsewhere the browser's own do.
 */
export function moveThroughRadios(event: KeyboardEvent<HTMLElement>): void {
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
