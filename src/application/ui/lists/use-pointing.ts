/** Whether somebody is about to press something there. */
import { useEffect, useRef, useState } from "react";

/** From the last movement to the press. A pointer that was left lying keeps no news back. */
const AIMING_MS = 5000;

/** `pointing` is for the element around it. */
export function usePointing() {
  const [isPointing, setPointing] = useState(false);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);
  const letGo = () => setPointing(false);
  const onPointerMove = () => {
    clearTimeout(rest.current);
    rest.current = setTimeout(letGo, AIMING_MS);
    setPointing(true);
  };
  return { isPointing, pointing: { onPointerMove, onPointerLeave: letGo } };
}
