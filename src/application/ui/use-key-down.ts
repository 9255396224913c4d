import { useEffect, useEffectEvent } from "react";

/** Hears every key that is pressed in the page, before the window's own listeners do. */
export function useKeyDown(press: (event: KeyboardEvent) => void): void {
  const pressNow = useEffectEvent(press);
  useEffect(() => {
    const listener = (event: KeyboardEvent) => pressNow(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, []);
}
