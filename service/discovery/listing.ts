/** Whether a community is listed for everybody, and how it presents itself there. */
import { isAdministrator } from "../accounts/administrators";
import type { OrgRecord } from "../rights/records";
import { safetyOf } from "../rights/safety";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

/** Smaller ones have nothing to find yet. */
export const LISTED_FROM_MEMBERS = 5;

/** Under such a name a community would seem to speak for Vantro. */
const OFFICIAL_NAME = /vantro|\b(?:official|staff)\b/i;

export interface ListingRecord {
  /** The community's. */
  id: string;
  discoverable: boolean;
  /** Null where the community's own will do. */
  description: string | null;
  tags: readonly string[];
  updatedAt: number | null;
}

export function listingTable({ store }: Pick<Service, "store">) {
  return store.table<ListingRecord>("listings");
}

export function listingOf(service: Service, orgId: string): ListingRecord {
  const usual = { id: orgId, discoverable: true, description: null, tags: [], updatedAt: null };
  return listingTable(service).get(orgId) ?? usual;
}

/** It speaks for Vantro, and may: who looks after the service owns it. */
export function isOfficial(service: Service, { id: orgId, name }: OrgRecord): boolean {
  if (!OFFICIAL_NAME.test(name)) return false;
  const owners = orgTables(service).membersOf.list({ orgId, role: "OWNER" });
  return owners.some(({ userId }) => isAdministrator(service, userId));
}

export type Obstacle = "private" | "turned_off" | "too_few_members" | "locked" | "name_blocked";

/** What keeps a community from being listed; null for those that are. */
export function listingObstacle(service: Service, org: OrgRecord, memberCount: number): Obstacle | null {
  if (org.visibility === "private") return "private";
  if (!listingOf(service, org.id).discoverable) return "turned_off";
  if (OFFICIAL_NAME.test(org.name) && !isOfficial(service, org)) return "name_blocked";
  if (memberCount < LISTED_FROM_MEMBERS) return "too_few_members";
  return safetyOf(service, org.id).lockedUntil === null ? null : "locked";
}
