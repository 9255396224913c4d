/** Has the person asked before this page goes away, while it holds what exists nowhere else. */
import { useEffect } from "react";

let holds = 0;

export function useLeaveGuard(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    holds += 1;
    followHolds();
    return () => {
      holds -= 1;
      followHolds();
    };
  }, [active]);
}

function followHolds(): void {
  if (holds > 0) window.addEventListener("beforeunload", ask);
  else window.removeEventListener("beforeunload", ask);
}

function ask(event: BeforeUnloadEvent): void {
  event.preventDefault();
}
