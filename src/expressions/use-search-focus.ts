import { type RefObject, useLayoutEffect, useRef } from "react";
import { isLeftByMouse } from "../application/ui/keys/held-focus";

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";

/** The field inside the element is ready to type in as soon as it shows, if it is the one that is wanted. */
export function useSearchFocus(wanted = true): RefObject<HTMLDivElement | null> {
  const field = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const input = field.current?.querySelector("input");
    if (!wanted || !input || !window.matchMedia(MOUSE_QUERY).matches) return;
    // What opens around it gives it the focus at once; a menu, or a tab that was changed, doesn't.
    input.dataset.autofocus = "";
    const timer = setTimeout(() => {
      const { activeElement } = document;
      // Whoever goes along the tabs by the arrow keys goes on there.
      const isOnTabs = activeElement?.role === "tab" && !isLeftByMouse();
      // Early keys may have led past it by now.
      if (!isOnTabs && !field.current?.contains(activeElement)) input.focus({ preventScroll: true });
    });
    return () => {
      clearTimeout(timer);
      delete input.dataset.autofocus;
    };
  }, [wanted]);
  return field;
}
