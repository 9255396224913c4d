/** How much communities use, and how much they may. */
import { removeLimits } from "../org-limits";
import type { Area } from "../service";
import { platformRoutes } from "./platform";
import { usageRoutes } from "./usage";

export const usageArea: Area = {
  routes: [usageRoutes, platformRoutes],
  forgetOrg: removeLimits,
};
