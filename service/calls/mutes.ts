/** Whom a community has silenced in all of its voice channels. */
import { orgMemberId } from "../rights/standing";
import type { Service } from "../service";

interface MuteRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
}

function muteTable({ store }: Service) {
  return store.table<MuteRecord>("voice-mutes");
}

export function isMutedIn(service: Service, orgId: string | null, userId: string): boolean {
  return orgId !== null && muteTable(service).get(orgMemberId(orgId, userId)) !== undefined;
}

export function setMuted(service: Service, orgId: string, userId: string, isMuted: boolean): void {
  const id = orgMemberId(orgId, userId);
  if (isMuted) muteTable(service).put({ id, orgId, userId });
  else muteTable(service).remove(id);
}

export function forgetMutes(service: Service, isMeant: (mute: MuteRecord) => boolean): void {
  muteTable(service).removeWhere(isMeant);
}
