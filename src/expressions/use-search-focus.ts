import { type RefObject, useLayoutEffect, useRef } from "react";

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";

/** The field inside the element is ready to type in as soon as it shows. */
export function useSearchFocus(): RefObject<HTMLDivElement | null> {
  const field = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const input = field.current?.querySelector("input");
    if (!input || !window.matchMedia(MOUSE_QUERY).matches) return;
    // What opens around it gives it the focus at once; a menu, or a tab that was changed, doesn't.
    input.dataset.autofocus = "";
    const timer = setTimeout(() => {
      // Early keys may have led past it by now.
      if (!field.current?.contains(document.activeElement)) input.focus({ preventScroll: true });
    });
    return () => clearTimeout(timer);
  }, []);
  return field;
}
