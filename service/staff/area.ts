/** What the service's staff and its people tell each other: warnings, and reports of bugs. */
import { warningTable } from "../rights/warnings";
import type { Area } from "../service";
import { bugReportRoutes, forgetBugReports } from "./bug-reports";
import { warningRoutes } from "./warnings";

export const staffArea: Area = {
  routes: [warningRoutes, bugReportRoutes],
  features: ["account-standing", "bug-reports"],
  forgetUser(service, userId) {
    warningTable(service).removeWhere((warning) => warning.userId === userId);
    forgetBugReports(service, userId);
  },
};
