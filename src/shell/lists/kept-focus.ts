import { type RefObject, useEffect } from "react";

/** A row that moves to another part of its list is drawn anew there, and takes the focus along that it had. */
export function useKeptFocus(list: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = list.current;
    if (!element) return;
    let focused: Element | null = null;
    const remember = ({ target }: FocusEvent) => {
      focused = target instanceof Element ? target.closest("a[href]") : null;
    };
    const observer = new MutationObserver(() => {
      if (!focused || focused.isConnected || document.activeElement !== document.body) return;
      const address = focused.getAttribute("href");
      const links = [...element.querySelectorAll<HTMLElement>("a[href]")];
      links.find((link) => link.getAttribute("href") === address)?.focus({ preventScroll: true });
    });
    element.addEventListener("focusin", remember);
    observer.observe(element, { childList: true, subtree: true });
    return () => {
      element.removeEventListener("focusin", remember);
      observer.disconnect();
    };
  }, [list]);
}
