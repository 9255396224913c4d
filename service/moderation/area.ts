/** Keeping the peace in communities: who is kept out or quiet, who comes in, and what members report. */
import { forgetSafety } from "../rights/safety";
import { forgetSanctions } from "../rights/sanctions";
import type { Area } from "../service";
import {
  applicationRoutes,
  closeApplicationOf,
  forgetApplicationsIn,
  forgetApplicationsOf,
} from "./applications";
import { banRoutes } from "./bans";
import { forgetReportsAbout, forgetReportsIn } from "./report-records";
import { reportingRoutes } from "./reporting";
import { reportRoutes } from "./reports";
import { safetyRoutes } from "./safety";
import { freeTimedOut, timeoutRoutes } from "./timeouts";

/**
 * The hooks welcome and everySecond take their functions directly, so closeApplicationOf and
 * freeTimedOut must keep to the parameters that Area sets.
 */
export const moderationArea: Area = {
  routes: [banRoutes, timeoutRoutes, safetyRoutes, applicationRoutes, reportingRoutes, reportRoutes],
  features: [
    "activity-alerts",
    "community-moderation",
    "community-safety",
    "join-applications",
    "reports",
    "security-actions",
  ],
  // The filter looks at whom a sanction is against. Bans this person has imposed on others
  // therefore stay, with the id in bannedBy.
  forgetUser(service, userId) {
    forgetSanctions(service, (sanction) => sanction.userId === userId);
    forgetApplicationsOf(service, userId);
    forgetReportsAbout(service, userId);
  },
  // Each kind of record kept by orgId needs its own call here, or it outlives the community.
  forgetOrg(service, orgId) {
    forgetSanctions(service, (sanction) => sanction.orgId === orgId);
    forgetSafety(service, orgId);
    forgetApplicationsIn(service, orgId);
    forgetReportsIn(service, orgId);
  },
  welcome: closeApplicationOf,
  everySecond: freeTimedOut,
};
