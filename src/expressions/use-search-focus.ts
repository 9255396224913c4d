import { type RefObject, useEffect, useRef } from "react";

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";

/** The field inside the element is ready to type in as soon as it shows. */
export function useSearchFocus(): RefObject<HTMLDivElement | null> {
  const field = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!window.matchMedia(MOUSE_QUERY).matches) return;
    // What it stands in has yet to take the focus itself.
    const timer = setTimeout(() => field.current?.querySelector("input")?.focus({ preventScroll: true }));
    return () => clearTimeout(timer);
  }, []);
  return field;
}
