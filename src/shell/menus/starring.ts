import { Star, StarOff } from "lucide-react";
import { conversationPlacement } from "../../application/preferences/arrangement";
import { arrange } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";

/** For the conversations and channels that the user is in. */
export function useStarEntries(
  workspaceId: string,
  { id: conversationId, joined }: { id: string; joined: boolean },
): MenuGroup {
  const engine = useEngine();
  const prefs = useAppState(({ nav }) => nav[workspaceId]);
  const place = (starred: boolean) =>
    void arrange(engine, conversationId, { op: "place", conversationId, sectionId: null, starred });
  return [
    joined &&
      (conversationPlacement(prefs, conversationId).starred
        ? { label: "Remove from Starred", icon: StarOff, onSelect: () => place(false) }
        : { label: "Star", icon: Star, onSelect: () => place(true) }),
  ];
}
