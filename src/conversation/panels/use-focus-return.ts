import { type RefObject, useLayoutEffect } from "react";

/** Whoever closes a panel goes on with the keys where they were when they opened it. */
export function useFocusReturn(panel: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const opener = document.activeElement;
    const element = panel.current;
    return () => {
      if (!element?.contains(document.activeElement) || !(opener instanceof HTMLElement)) return;
      // Under a panel that covered the conversation, nothing can take the focus before it has gone.
      queueMicrotask(() => opener.focus({ preventScroll: true }));
    };
  }, [panel]);
}
