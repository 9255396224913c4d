/** How communities are found by people who don't know them yet, and how they come over from elsewhere. */
import type { Area } from "../service";
import { findingRoutes, forgetSize } from "./finding";
import { connectionRoutes, forgetConnections } from "./import/connections";
import { importTable } from "./import/import-records";
import { continueImports, importRoutes } from "./import/imports";
import { standInRoutes } from "./import/stand-in";
import { listingTable } from "./listing";
import { listingRoutes } from "./listings";
import { visitingRoutes } from "./visiting";

/**
 * Bundles what the service needs of this area: its routes, its features, what to drop when a user
 * or a community goes, and the work on imports that goes on every second.
 */
export const discoveryArea: Area = {
  routes: [listingRoutes, findingRoutes, visitingRoutes, connectionRoutes, importRoutes, standInRoutes],
  features: ["discovery-listing", "discord-import"],
  // Imports hang on both a user and a community, so either one going removes them.
  forgetUser: (service, userId) => {
    forgetConnections(service, userId);
    importTable(service).removeWhere((known) => known.userId === userId);
  },
  // The listing is stored under the community's own id, so one removal is enough.
  forgetOrg: (service, orgId) => {
    listingTable(service).remove(orgId);
    forgetSize(service, orgId);
    importTable(service).removeWhere((known) => known.orgId === orgId);
  },
  everySecond: continueImports,
};
