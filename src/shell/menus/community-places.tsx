/** Where a community is set up, for everybody or for the user. */
import { ArrowUpDown, Settings, Shield } from "lucide-react";
import { navigateTo, type Route } from "../../application/navigation/routes";
import { updatePreferences } from "../../application/preferences/prefs";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup, MenuItem } from "../../application/ui/menus/menu";
import { useWaitingTotal } from "../../community/moderation/waiting-counts";
import ArrangeCommunitiesDialog from "../rail/arrange-communities-dialog";

/**
 * The route has no field for the community, so it is set in the preferences first and the
 * workspace section is opened afterwards. In the other order the section could open for the
 * community chosen before. Without a page, workspacePage is undefined.
 */
export function openCommunitySettings(orgId: string, workspacePage?: Route["workspacePage"]): void {
  updatePreferences({ orgId });
  navigateTo({ section: "workspace", workspacePage });
}

/**
 * The hint carries the words of the waiting total, and is undefined when there is none.
 */
export function useCommunitySettingsEntry(orgId: string): MenuItem {
  const hint = useWaitingTotal(orgId)?.words;
  return { label: "Community settings", hint, icon: Settings, onSelect: () => openCommunitySettings(orgId) };
}

/**
 * A constant rather than a hook, as it depends on neither the community nor the state.
 */
export const PRIVACY_ENTRY: MenuItem = {
  label: "Privacy settings",
  icon: Shield,
  onSelect: () => navigateTo({ section: "settings", settingsPage: "security" }),
};

export function useArrangeEntries(show: ShowDialog): MenuGroup {
  // One community has no order to arrange, so the entry starts at two, and it needs the server
  // feature as well.
  const hasOthers = useAppState(({ orgs }) => orgs.length > 1);
  const isOffered = useServerFeature("community-preferences");
  const arrange = () => show((onClose) => <ArrangeCommunitiesDialog onClose={onClose} />);
  return [hasOthers && isOffered && { label: "Arrange communities…", icon: ArrowUpDown, onSelect: arrange }];
}
