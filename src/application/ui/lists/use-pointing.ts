/** Whether somebody is about to press something there. */
import { useCallback, useEffect, useRef, useState } from "react";

/** From the last movement to the press. A pointer that was left lying keeps no news back. */
const AIMING_MS = 5000;
/** Before it is there, a hand stops for less, and already aims at what it has seen. */
const ON_ITS_WAY_MS = 500;

/** `pointing` is for the element around it. */
export function usePointing() {
  const [isPointing, setPointing] = useState(false);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pointFor = useCallback((milliseconds: number) => {
    clearTimeout(rest.current);
    rest.current = setTimeout(() => setPointing(false), milliseconds);
    setPointing(true);
  }, []);
  useEffect(() => {
    const approach = () => pointFor(ON_ITS_WAY_MS);
    window.addEventListener("pointermove", approach, { capture: true });
    return () => {
      window.removeEventListener("pointermove", approach, { capture: true });
      clearTimeout(rest.current);
    };
  }, [pointFor]);
  return { isPointing, pointing: { onPointerMove: () => pointFor(AIMING_MS) } };
}
