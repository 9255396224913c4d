/** What leaving the account ends besides: sentences to go with what else is said. */
import { useEffect, useState } from "react";
import { isInCall } from "../../calls/call-state";
import { isPageHeld } from "../navigation/leaving";
import { useAppState } from "../state/engine-context";

/** Empty when that is nothing. It is looked up whenever the question is put. */
export function useLeavingNote(isAsking = true): string {
  const [isHeld, setHeld] = useState(false);
  useEffect(() => {
    if (isAsking) setHeld(isPageHeld());
  }, [isAsking]);
  const callNote = useAppState(isInCall) ? " You're in a call, which you would leave, too." : "";
  const unsentNote = isHeld ? " What you haven't sent or saved here would be lost." : "";
  return callNote + unsentNote;
}
