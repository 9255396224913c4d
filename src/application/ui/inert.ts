import { useEffect } from "react";

/** By how many things each element is covered: a call may lie above the settings, and either may go first. */
const covers = new WeakMap<HTMLElement, number>();

function cover(element: HTMLElement, more: 1 | -1): void {
  const count = (covers.get(element) ?? 0) + more;
  covers.set(element, count);
  element.inert = count > 0;
}

/** Nobody hears or reaches what something else covers. */
export function useInert(selector: string, isCovered: boolean): void {
  useEffect(() => {
    if (!isCovered) return;
    const covered = [...document.querySelectorAll<HTMLElement>(selector)];
    for (const element of covered) cover(element, 1);
    return () => {
      for (const element of covered) cover(element, -1);
    };
  }, [selector, isCovered]);
}
