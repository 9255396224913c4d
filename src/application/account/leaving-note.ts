/** What leaving the account ends besides: sentences to go with what else is said. */
import { useEffect, useState } from "react";
import { isInCall } from "../../calls/call-state";
import { isPageHeld } from "../navigation/page-hold";
import { useAppState } from "../state/engine-context";

/** Empty when that is nothing. It is looked up whenever the question is put. */
export function useLeavingNote(isAsking = true): string {
  const heldNote = useHeldNote(isAsking);
  return useAppState(isInCall) ? ` You're in a call, which you would leave, too.${heldNote}` : heldNote;
}

export function useHeldNote(isAsking: boolean): string {
  const [isHeld, setHeld] = useState(false);
  useEffect(() => {
    if (isAsking) setHeld(isPageHeld());
  }, [isAsking]);
  return isHeld ? " What you haven't sent or saved here would be lost." : "";
}
