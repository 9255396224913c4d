import { useEffect, useReducer } from "react";

/** A browser's timer that should wait longer goes off at once. */
const LONGEST_TIMER = 2 ** 31 - 1;

/** Draws the component again when the moment has come, for what ends or falls due by itself. */
export function useRedrawAt(moment: number | null | undefined): void {
  const [draws, redraw] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each timer, there may be time left to wait
  useEffect(() => {
    const wait = (moment ?? 0) - Date.now();
    if (wait <= 0) return;
    const timer = setTimeout(redraw, Math.min(wait, LONGEST_TIMER));
    return () => clearTimeout(timer);
  }, [moment, draws]);
}
