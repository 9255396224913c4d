import { useEffect, useReducer } from "react";

/** Draws the component again when the moment has come, for what ends or falls due by itself. */
export function useRedrawAt(moment: number | null | undefined): void {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0);
  useEffect(() => {
    const wait = (moment ?? 0) - Date.now();
    if (wait <= 0) return;
    const timer = setTimeout(redraw, wait);
    return () => clearTimeout(timer);
  }, [moment]);
}
