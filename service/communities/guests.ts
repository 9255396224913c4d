/** Guests stay until their last day, and then leave as if somebody had removed them. */
import type { Service } from "../service";
import { announceOrg, leaveOrg } from "./membership";
import { communityTables } from "./tables";

/** Asked for before anything goes out to a community's people, so that no timer is needed. */
export function dismissGuests(service: Service): void {
  const { endingMembers } = communityTables(service);
  const over = endingMembers.list({}, { after: { expiresAt: 0 }, before: { expiresAt: service.now() + 1 } });
  for (const { orgId, userId } of over) {
    leaveOrg(service, orgId, userId);
    announceOrg(service, orgId);
    service.realtime.sendToUsers([userId], { t: "org.updated" });
  }
}
