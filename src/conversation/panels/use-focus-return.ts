import { type RefObject, useLayoutEffect, useState } from "react";
import { focusedBefore, rememberFocus } from "../../application/ui/keys/coming";

type Opener = ReturnType<typeof rememberFocus>;

/** By panel, where the keys were before it opened. A panel may outlive the whole screen that it was opened from. */
const openers = new WeakMap<Element, Opener>();

/** Whoever closes a panel goes on with the keys where they were when they opened it. */
export function useFocusReturn(panel: RefObject<HTMLElement | null>): void {
  // Asked before the panel is drawn, since a field in it may take the focus at once.
  const [{ findOpener }] = useState(() => ({ findOpener: openerNow() }));
  useLayoutEffect(() => {
    const element = panel.current;
    if (element) openers.set(element, findOpener);
    return () => {
      const target = findOpener();
      if (!element?.contains(document.activeElement) || !(target instanceof HTMLElement)) return;
      // Under a panel that covered the conversation, nothing can take the focus before it has gone. The panel that
      // comes in its place may have taken it by then.
      queueMicrotask(() => {
        if (document.activeElement === document.body) target.focus({ preventScroll: true });
      });
    };
  }, [panel, findOpener]);
}

/** A panel that opens from another one takes its place, and the way back leads past both. */
function openerNow(): Opener {
  const panel = focusedBefore()?.closest(".panel");
  return (panel && openers.get(panel)) ?? rememberFocus();
}
