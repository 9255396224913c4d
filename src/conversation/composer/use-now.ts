import { useEffect, useReducer } from "react";

/** The present, moving with the seconds until a moment has come. */
export function useNowUntil(moment: number): number {
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0);
  const now = Date.now();
  const isAhead = moment > now;
  useEffect(() => {
    if (!isAhead) return;
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [isAhead]);
  return now;
}
