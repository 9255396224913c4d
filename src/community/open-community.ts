import { updatePreferences } from "../application/prefs";
import { navigateTo } from "../application/routes";

/** Goes to a community, which opens at its own landing. */
export function openCommunity(orgId: string): void {
  updatePreferences({ orgId });
  navigateTo({ section: "home" });
}
