import type { Org } from "../../../contract/communities/community-records";
import { useAppState } from "../../application/state/engine-context";

/** The state hears of a change before the pages have loaded the rest of it. */
export function useNewestOrg(known: Org): Org {
  return useAppState(({ orgs }) => orgs.find(({ id }) => id === known.id)) ?? known;
}
