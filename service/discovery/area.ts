/** How communities are found by people who don't know them yet. */
import type { Area } from "../service";
import { listingTable } from "./listing";
import { listingRoutes } from "./listings";

export const discoveryArea: Area = {
  routes: [listingRoutes],
  features: ["discovery-listing"],
  forgetOrg: (service, orgId) => listingTable(service).remove(orgId),
};
