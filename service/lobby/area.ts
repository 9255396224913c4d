/** The front pages of communities. */
import type { Area } from "../service";
import { feedRoutes } from "./feed";
import { forgetLobby, lobbyTables } from "./lobby-records";
import { lobbySettingsRoutes } from "./settings";
import { lobbyViewRoutes } from "./view";

/**
 * Joins the front pages to the service: their routes, their feature, and what is removed with a
 * user or a community. Of a user, that is the `seenBy` rows.
 */
export const lobbyArea: Area = {
  routes: [lobbyViewRoutes, lobbySettingsRoutes, feedRoutes],
  features: ["community-lobby"],
  forgetUser: (service, userId) => lobbyTables(service).seenBy.removeAll({ userId }),
  forgetOrg: forgetLobby,
};
