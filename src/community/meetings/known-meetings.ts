import { type Engine, engineMemory } from "../../application/engine/engine";
import { fetchMeetings } from "../../application/meetings/meetings-api";
import { serviceCache } from "../../application/state/service-cache";

export const knownMeetings = serviceCache({ load: fetchMeetings, follows: "meetingsRev" });

/** The one that a link elsewhere was for, until its page shows it. */
const sought = engineMemory(() => ({ id: null as string | null }));

export function seekMeeting(engine: Engine, id: string): void {
  sought(engine).id = id;
}

export function isMeetingSought(engine: Engine, id: string): boolean {
  if (sought(engine).id !== id) return false;
  sought(engine).id = null;
  return true;
}

/** After a change. When it fails, whoever shows the list says so. */
export function reloadMeetings(engine: Engine, orgId: string): void {
  void knownMeetings(engine).refresh(orgId);
}
