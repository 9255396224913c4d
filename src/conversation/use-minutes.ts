import { useEffect, useState } from "react";
import { MINUTE_MS } from "../../contract/time/durations";

/** The present, moving with the minutes. */
export function useMinutes(isWanted = true): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isWanted) return;
    const timer = setInterval(() => setNow(Date.now()), MINUTE_MS);
    return () => clearInterval(timer);
  }, [isWanted]);
  return now;
}
