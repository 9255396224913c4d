/** Leaving the account leaves its call, too: a sentence to go with what else is said. */
import { isInCall } from "../../calls/call-state";
import { useAppState } from "../state/engine-context";

/** Empty outside of calls. */
export function useCallNote(): string {
  return useAppState(isInCall) ? " You're in a call, which you would leave, too." : "";
}
