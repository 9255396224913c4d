/** Has the person asked before what exists nowhere else goes with the whole page. */
import { useEffect } from "react";

/** Each says whether there is something to lose just then. */
const holds = new Set<() => boolean>();
let isLetGo = false;

/** Whoever closes or reloads the page is asked by the browser or the desktop app, until the returned function is called. */
export function holdPage(isNeeded = () => true): () => void {
  // Each call has a hold of its own, also for the same function.
  const hold = () => isNeeded();
  holds.add(hold);
  window.addEventListener("beforeunload", ask);
  return () => {
    holds.delete(hold);
    if (holds.size === 0) window.removeEventListener("beforeunload", ask);
  };
}

export function useLeaveGuard(active: boolean): void {
  useEffect(() => (active ? holdPage() : undefined), [active]);
}

function ask(event: BeforeUnloadEvent): void {
  if (!isLetGo && isPageHeld()) event.preventDefault();
}

/** Whether something would be lost with the page. */
export function isPageHeld(): boolean {
  return [...holds].some((isNeeded) => isNeeded());
}

/** The page is about to be replaced by the app itself, and whoever had something to lose has been asked. */
export function letPageGo(): void {
  isLetGo = true;
}
