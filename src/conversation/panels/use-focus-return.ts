import { type RefObject, useLayoutEffect, useState } from "react";
import { focusedBefore } from "../../application/ui/keys/coming";

/** What had the focus, and what stands around it: the tools of a message go when the focus leaves its row. */
type Opener = readonly WeakRef<Element>[];

/** By panel, where the keys were before it opened. A panel may outlive the whole screen that it was opened from. */
const openers = new WeakMap<Element, Opener>();

/** Whoever closes a panel goes on with the keys where they were when they opened it. */
export function useFocusReturn(panel: RefObject<HTMLElement | null>): void {
  // Asked before the panel is drawn, since a field in it may take the focus at once.
  const [opener] = useState(findOpener);
  useLayoutEffect(() => {
    const element = panel.current;
    if (element && opener) openers.set(element, opener);
    return () => {
      const target = opener?.map((place) => place.deref()).find((place) => place?.isConnected);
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
function findOpener(): Opener | null {
  const focused = focusedBefore();
  const panel = focused?.closest(".panel");
  const row = focused?.parentElement?.closest("[tabindex]");
  const around = [focused, row].filter((place) => place != null).map((place) => new WeakRef(place));
  return (panel && openers.get(panel)) ?? around;
}
