/** Tells those who keep order that one of their lists has changed. */
import type { Capability } from "../rights/capabilities";
import { memberIdsOfOrg, memberIdsWith } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { everyonePermissions } from "../rights/standing";
import type { Service } from "../service";

export type ModerationNews = "org.applications" | "org.reports";

export function tellModerators(
  service: Service,
  org: OrgRecord,
  capability: Capability,
  news: ModerationNews,
): void {
  service.realtime.sendToUsers(moderatorIds(service, org, capability), { t: news });
}

/** Whoever has lost the power by another role hears of it in vain: the list itself is refused. */
function moderatorIds(service: Service, org: OrgRecord, capability: Capability): string[] {
  if (everyonePermissions(org).includes(capability)) return memberIdsOfOrg(service, org.id);
  return memberIdsWith(service, org.id, [capability]);
}
