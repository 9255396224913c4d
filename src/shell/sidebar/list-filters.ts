/** What the user leaves out of the lists, on this device. */
import { useMemo } from "react";
import { collectStarredAndSections } from "../../application/lists/conversation-lists";
import { usePreferences } from "../../application/preferences/prefs";
import { shallowEqual, useAppState } from "../../application/state/engine-context";

export const UNREAD_ONLY_KEY = "::unread-only";

export function hideMutedKey(orgId: string): string {
  return `::hide-muted:${orgId}`;
}

export function useListFilters(orgId: string | null): { unreadOnly: boolean; hideMuted: boolean } {
  const { collapsed } = usePreferences();
  return {
    unreadOnly: collapsed.includes(UNREAD_ONLY_KEY),
    hideMuted: orgId !== null && collapsed.includes(hideMutedKey(orgId)),
  };
}

/** The conversations that stand among the starred or in sections of the user's own, and nowhere else. */
export function usePlacedIds(orgId: string | null): ReadonlySet<string> {
  const ids = useAppState((state) => {
    const { starred, sections } = collectStarredAndSections(state, orgId);
    return [...starred, ...sections.flatMap((section) => section.ids)];
  }, shallowEqual);
  return useMemo(() => new Set(ids), [ids]);
}
