/**
 * Channels in which thousands of people are still being let in and out. Who may see them is decided already: as long as a
 * channel stands here, who has a record in it says nothing, and `access.ts` tells who is to be there.
 */
import type { Service } from "../service";
import type { OrgMemberRecord } from "./records";

export interface UnsettledRecord {
  /** The channel's. */
  id: string;
  orgId: string;
  /** When it was decided. */
  since: number;
  /** The last member of the community who was looked at. */
  after?: Pick<OrgMemberRecord, "role" | "joinedAt" | "id">;
}

export function unsettledTable({ store }: Pick<Service, "store">) {
  return store.table<UnsettledRecord>("unsettled-channels");
}
