import { flushSync } from "react-dom";
import type { Org } from "../../../contract/communities/community-records";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { openCommunity } from "../../community/open-community";
import { hasFirstSteps } from "./first-steps";

/** Goes to a community that the user has just joined, and begins with what it asks of newcomers. */
export function useFirstVisit(): (org: Org) => void {
  const dialogs = useShellDialogs();
  return (org) => {
    // Drawn at once: the community leads on to its own landing, which closes what is open by then.
    flushSync(() => openCommunity(org.id));
    if (hasFirstSteps(org)) dialogs.open({ kind: "firstSteps", orgId: org.id });
  };
}
