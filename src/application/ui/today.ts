/** The present day, for what says "Today" or "Yesterday" and stays on the screen over midnight. */
import { useSyncExternalStore } from "react";
import { MINUTE_MS } from "../../../contract/time/durations";

const listeners = new Set<() => void>();
let watch: ReturnType<typeof setInterval> | undefined;

/** One timer for all. It looks each minute, since one that waits for midnight comes late when the computer has slept. */
function subscribe(listener: () => void): () => void {
  if (listeners.size === 0) {
    let shown = startOfToday();
    watch = setInterval(() => {
      if (shown === startOfToday()) return;
      shown = startOfToday();
      for (const tell of [...listeners]) tell();
    }, MINUTE_MS);
  }
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) clearInterval(watch);
  };
}

const startOfToday = () => new Date().setHours(0, 0, 0, 0);

/** Its first moment. */
export function useToday(): number {
  return useSyncExternalStore(subscribe, startOfToday);
}
