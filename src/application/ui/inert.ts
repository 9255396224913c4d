import { useEffect } from "react";

/** Nobody hears or reaches what something else covers. */
export function useInert(selector: string, isCovered: boolean): void {
  useEffect(() => {
    if (!isCovered) return;
    const covered = [...document.querySelectorAll<HTMLElement>(selector)].filter(({ inert }) => !inert);
    for (const element of covered) element.inert = true;
    return () => {
      for (const element of covered) element.inert = false;
    };
  }, [selector, isCovered]);
}
