/** The shimmer of a name: its gradient wanders through the letters, or its one colour breathes. */
import { type RefObject, useEffect } from "react";
import { moveWhileSeen, useReducedMotion } from "./motion";

const WANDER_MS = 3200;
const BREATH_MS = 2400;
const FAINTEST = 0.72;

/**
 * Writes straight to the element's style on each tick of the shared clock, so the component isn't
 * rendered again for it.
 */
export function useShimmer(text: RefObject<HTMLElement | null>, isOn: boolean, isGradient: boolean): void {
  const isReduced = useReducedMotion();
  useEffect(() => {
    const element = text.current;
    if (!element || !isOn || isReduced) return;
    const { style } = element;
    const stop = moveWhileSeen(element, (now) => {
      // At 800 ms a quarter of the way is done, which gives 50%; at 3200 ms it starts over from
      // 0%.
      if (isGradient) style.backgroundPositionX = `${((now % WANDER_MS) / WANDER_MS) * 200}%`;
      else style.opacity = String(breathAt(now));
    });
    // Stops first, so that no later tick puts back what is cleared here.
    return () => {
      stop();
      style.backgroundPositionX = "";
      style.opacity = "";
    };
  }, [text, isOn, isGradient, isReduced]);
}

/**
 * A cosine wave: 1 at the start, 0.72 after 1200 ms, and 1 again at 2400 ms, so the repeat has no
 * jump.
 */
function breathAt(now: number): number {
  const wave = (1 - Math.cos(((now % BREATH_MS) / BREATH_MS) * 2 * Math.PI)) / 2;
  return 1 - wave * (1 - FAINTEST);
}
