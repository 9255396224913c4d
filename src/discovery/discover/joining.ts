/** Coming into a community whose door is open. */
import { Org } from "../../../contract/communities/community-records";
import { record } from "../../../contract/reading/record";
import { path } from "../../application/api/path";
import { useEngine } from "../../application/state/engine-context";
import { enterCommunity } from "../../community/members/entering";
import { useFirstVisit } from "../onboarding/first-visit";

const JoinAnswer = record({ org: Org });

/** Also goes there, and begins with what the community asks of newcomers. */
export function useJoinOpenCommunity(): (orgId: string) => Promise<void> {
  const engine = useEngine();
  const visit = useFirstVisit();
  return async (orgId) => {
    const { org } = await engine.api.json("POST", path`/v1/communities/${orgId}/join`, JoinAnswer);
    await enterCommunity(engine, org);
    visit(org);
  };
}
