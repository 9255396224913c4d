/** What the user leaves out of the lists, on this device. */
import { usePreferences } from "../../application/prefs";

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
