/** How long a call has been going on. */
import { useEffect, useState } from "react";

const SECOND = 1000;

/** "1:01", and from one hour on "1:00:00". */
export function formatCallClock(milliseconds: number): string {
  const whole = Math.max(0, Math.floor(milliseconds / SECOND));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const two = (count: number) => String(count).padStart(2, "0");
  const seconds = two(whole % 60);
  return hours > 0 ? `${hours}:${two(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

/** The present, moving with each full second after the given moment. Without one it stands still. */
export function useSecondsSince(moment: number | null): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (moment === null) return;
    let timer: ReturnType<typeof setTimeout>;
    const tick = () => {
      const present = Date.now();
      setNow(present);
      timer = setTimeout(tick, SECOND - ((present - moment) % SECOND));
    };
    tick();
    return () => clearTimeout(timer);
  }, [moment]);
  return now;
}
