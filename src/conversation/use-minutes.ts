import { useEffect, useState } from "react";

const MINUTE = 60_000;

/** The present, moving with the minutes. */
export function useMinutes(isWanted = true): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isWanted) return;
    const timer = setInterval(() => setNow(Date.now()), MINUTE);
    return () => clearInterval(timer);
  }, [isWanted]);
  return now;
}
