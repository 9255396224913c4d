/** Guides: the welcome of a community, with first tasks and things to read. */
import type { Area } from "../service";
import { guideTable } from "./guide-records";
import { guideRoutes } from "./guides";

export const guideArea: Area = {
  routes: [guideRoutes],
  features: ["community-guide"],
  forgetOrg: (service, orgId) => guideTable(service).remove(orgId),
};
