import { type RefObject, useLayoutEffect, useState } from "react";
import { focusedBefore } from "../../application/ui/keys/coming";

/** By panel, where the keys were before it opened. A panel may outlive the whole screen that it was opened from. */
const openers = new WeakMap<Element, WeakRef<Element>>();

/** Whoever closes a panel goes on with the keys where they were when they opened it. */
export function useFocusReturn(panel: RefObject<HTMLElement | null>): void {
  // Asked before the panel is drawn, since a field in it may take the focus at once.
  const [opener] = useState(findOpener);
  useLayoutEffect(() => {
    const element = panel.current;
    if (element && opener) openers.set(element, opener);
    return () => {
      const target = opener?.deref();
      if (!element?.contains(document.activeElement) || !(target instanceof HTMLElement)) return;
      // Under a panel that covered the conversation, nothing can take the focus before it has gone. The panel that
      // comes in its place may have taken it by then.
      queueMicrotask(() => {
        if (document.activeElement === document.body) target.focus({ preventScroll: true });
      });
    };
  }, [panel, opener]);
}

/** A panel that opens from another one takes its place, and the way back leads past both. */
function findOpener(): WeakRef<Element> | null {
  const focused = focusedBefore();
  const panel = focused?.closest(".panel");
  return (panel && openers.get(panel)) ?? (focused && new WeakRef(focused));
}
