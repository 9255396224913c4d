/** How much communities use, how much they may, and how the service copes with it. */
import { removeLimits } from "../org-limits";
import type { Area } from "../service";
import { removeRequests } from "./api-requests";
import { countRequests, healthRoutes, stopWatching } from "./health";
import { platformRoutes } from "./platform";
import { usageRoutes } from "./usage";

export const usageArea: Area = {
  routes: [usageRoutes, platformRoutes, healthRoutes],
  forgetOrg(service, orgId) {
    removeLimits(service, orgId);
    removeRequests(service, orgId);
  },
  everySecond: countRequests,
  stop: async (service) => stopWatching(service),
};
