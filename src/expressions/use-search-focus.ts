import { type RefObject, useLayoutEffect, useRef } from "react";
import { hasMouse } from "../application/ui/viewport";

/** The field inside the element is ready to type in as soon as it shows, if it is the one that is wanted. */
export function useSearchFocus(wanted = true): RefObject<HTMLDivElement | null> {
  const field = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const input = field.current?.querySelector("input");
    if (!wanted || !input || !hasMouse()) return;
    // What opens around it gives it the focus at once; a menu, or a tab that was changed, doesn't.
    input.dataset.autofocus = "";
    const timer = setTimeout(() => {
      const { activeElement } = document;
      // Whoever goes along the tabs by the arrow keys goes on there.
      const isOnTabs = activeElement?.matches('[role="tab"]:focus-visible');
      if (!isOnTabs && !field.current?.contains(activeElement)) input.focus({ preventScroll: true });
    });
    return () => {
      clearTimeout(timer);
      delete input.dataset.autofocus;
    };
  }, [wanted]);
  return field;
}
