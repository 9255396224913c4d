/** What leaving the account ends besides: sentences to go with what else is said. */
import { useEffect, useState } from "react";
import { isInCall } from "../../calls/call-state";
import { isPageHeld } from "../navigation/page-hold";
import { useAppState, useEngine } from "../state/engine-context";
import { useUnsentNote } from "./unsent-note";

/** Empty when that is nothing. It is looked up whenever the question is put. */
export function useLeavingNote(isAsking = true): string {
  const lost = useUnsentNote(useEngine(), isAsking) + useHeldNote(isAsking);
  return useAppState(isInCall) ? ` You're in a call, which you would leave, too.${lost}` : lost;
}

export function useHeldNote(isAsking: boolean): string {
  const [isHeld, setHeld] = useState(false);
  useEffect(() => {
    if (isAsking) setHeld(isPageHeld());
  }, [isAsking]);
  return isHeld ? " What you haven't sent or saved here would be lost." : "";
}
