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
  /** When it was decided, in the channel's order: what was said until then is the past for who comes in. */
  since: number;
  /** When the first change was that isn't carried out yet. Whom it has let in hasn't read what was said since. */
  unreadSince?: number;
  /** The last member of the community who was looked at. */
  after?: Pick<OrgMemberRecord, "role" | "joinedAt" | "id">;
}

export function unsettledTable({ store }: Pick<Service, "store">) {
  return store.table<UnsettledRecord>("unsettled-channels");
}
