/** Coming into a community whose door is open. */
import { path } from "../../application/api/path";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { Org } from "../../application/records/conversations";
import { record } from "../../application/records/reading";
import { useEngine } from "../../application/state/engine-context";
import { enterCommunity } from "../../community/members/entering";
import { openCommunity } from "../../community/open-community";
import { hasFirstSteps } from "../onboarding/first-steps";

const JoinAnswer = record({ org: Org });

/** Also goes there, and begins with what the community asks of newcomers. */
export function useJoinOpenCommunity(): (orgId: string) => Promise<void> {
  const engine = useEngine();
  const dialogs = useShellDialogs();
  return async (orgId) => {
    const { org } = await engine.api.json("POST", path`/v1/communities/${orgId}/join`, JoinAnswer);
    await enterCommunity(engine, org);
    openCommunity(org.id);
    if (hasFirstSteps(org)) dialogs.open({ kind: "firstSteps", orgId: org.id });
  };
}
