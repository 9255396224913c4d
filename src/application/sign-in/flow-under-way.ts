/**
 * Whether somebody is in the midst of signing up, of recovering an account or of setting this browser up. A new page
 * would forget it, and people often look elsewhere meanwhile: for a code in their mail, or to keep their recovery key.
 */
import { useEffect } from "react";

let underWay = false;

export function isFlowUnderWay(): boolean {
  return underWay;
}

export function useFlowUnderWay(active: boolean): void {
  useEffect(() => {
    underWay = active;
    return () => {
      underWay = false;
    };
  }, [active]);
}
