/** What the user leaves out of a community's list of channels. */
import { Eye, EyeOff, ListFilter } from "lucide-react";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { toggleCollapsedHere } from "../sidebar/collapsible-section";
import { hideMutedKey, UNREAD_ONLY_KEY, useListFilters } from "../sidebar/list-filters";

/**
 * Hiding is stored per community as a list of conversation ids. The label, the icon and the value
 * sent all follow from one flag, so they can't disagree.
 */
export function useHideEntries(orgId: string, conversationId: string): MenuGroup {
  const engine = useEngine();
  const isOffered = useServerFeature("channel-preferences");
  // Missing preferences or a missing list count as not hidden.
  const isHidden = useAppState(({ nav }) => nav[orgId]?.hidden?.includes(conversationId) ?? false);
  return [
    isOffered && {
      label: isHidden ? "Show in channel list" : "Hide from channel list",
      icon: isHidden ? Eye : EyeOff,
      onSelect: () =>
        void changePreferences(engine, orgId, { op: "hide", conversationId, hidden: !isHidden }),
    },
  ];
}

/**
 * Unlike hiding a single channel, these two filters don't go through changePreferences but through
 * the toggles that the sidebar's sections use. Their labels stay the same, and the checkmark tells
 * the state.
 */
export function useFilterEntries(orgId: string): MenuGroup {
  const { hideMuted, unreadOnly } = useListFilters(orgId);
  return [
    {
      label: "Hide muted channels",
      icon: EyeOff,
      toggle: true,
      checked: hideMuted,
      // The key is made from the community's id, so this filter is set for each community on its
      // own.
      onSelect: () => toggleCollapsedHere(hideMutedKey(orgId)),
    },
    {
      label: "Show only unread",
      icon: ListFilter,
      toggle: true,
      checked: unreadOnly,
      // One fixed key without an id, so this filter is shared by all communities.
      onSelect: () => toggleCollapsedHere(UNREAD_ONLY_KEY),
    },
  ];
}
