/** Coming into a community whose door is open. */
import { Org } from "../../../contract/communities/community-records";
import { record } from "../../../contract/reading/record";
import { path } from "../../application/api/path";
import { useEngine } from "../../application/state/engine-context";
import { enterCommunity } from "../../community/members/entering";
import { openCommunity } from "../../community/open-community";

const JoinAnswer = record({ org: Org });

/** Also goes there, unless the person has left by then. */
export function useJoinOpenCommunity(): (orgId: string, left: AbortSignal) => Promise<void> {
  const engine = useEngine();
  return async (orgId, left) => {
    const { org } = await engine.api.json("POST", path`/v1/communities/${orgId}/join`, JoinAnswer);
    await enterCommunity(engine, org);
    if (left.aborted) engine.notice("info", `You've joined ${org.name}.`);
    else openCommunity(org.id);
  };
}
