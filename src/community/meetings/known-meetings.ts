import type { Engine } from "../../application/engine/engine";
import { fetchMeetings } from "../../application/meetings/meetings-api";
import { serviceCache } from "../../application/state/service-cache";

export const knownMeetings = serviceCache({ load: fetchMeetings, follows: "meetingsRev" });

/** After a change. When it fails, whoever shows the list says so. */
export function reloadMeetings(engine: Engine, orgId: string): void {
  void knownMeetings(engine).refresh(orgId);
}
