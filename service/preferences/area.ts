/** What people have arranged in their workspaces. */
import type { Area } from "../service";
import { preferenceRoutes, removePreferencesIn, removePreferencesOf } from "./preferences";

/**
 * The two forget hooks clear the same table from two sides: by a record's user and by its
 * workspace.
 */
export const preferenceArea: Area = {
  routes: [preferenceRoutes],
  features: ["channel-preferences", "community-preferences", "rail-folders", "saved-items"],
  forgetUser: removePreferencesOf,
  forgetOrg: removePreferencesIn,
};
