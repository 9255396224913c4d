import { navigateTo } from "../application/navigation/routes";
import { updatePreferences } from "../application/preferences/prefs";

/** Goes to a community, which opens at its own landing. */
export function openCommunity(orgId: string, goTo = navigateTo): void {
  updatePreferences({ orgId });
  goTo({ section: "home" });
}
