/** Guests stay until their last day, and then leave as if somebody had removed them. */
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { announceOrg, leaveOrg } from "./org-members";
import type { OrgRecord } from "./records";
import { orgTables } from "./tables";

type Policy = Pick<OrgRecord, "guestMaxDays">;

/** When somebody has to leave who becomes a guest now; null for never. */
export function endOfStay(service: Service, { guestMaxDays }: Policy, wantedDays?: number | null) {
  const days = Math.min(wantedDays ?? Number.POSITIVE_INFINITY, guestMaxDays ?? Number.POSITIVE_INFINITY);
  return Number.isFinite(days) ? service.now() + days * DAY_MS : null;
}

export function staysTooLong({ guestMaxDays }: Policy): ApiFailure {
  return new ApiFailure(403, "guest_stay_too_long", `Guests can stay up to ${guestMaxDays} days here.`);
}

/** Asked for before anything goes out to a community's people, so that no timer is needed. */
export function dismissGuests(service: Service): void {
  const { endingMembers } = orgTables(service);
  const over = endingMembers.list({}, { after: { expiresAt: -1 }, before: { expiresAt: service.now() + 1 } });
  for (const { orgId, userId } of over) {
    leaveOrg(service, orgId, userId);
    announceOrg(service, orgId);
    service.realtime.sendToUsers([userId], { t: "org.updated" });
  }
}
