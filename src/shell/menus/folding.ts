/*
 * Folds one group of a community's channels, or all of them. Folding is a stored preference per
 * community, sent as one "collapse" change for each group key. The single entry flips the group it
 * was opened on, while the other walks the tree that the panel provides through context.
 */
import { ChevronDown, ChevronRight, ChevronsDownUp } from "lucide-react";
import { useContext } from "react";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { useEngine } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import type { FilteredChannelGroup } from "../../community/channels/channel-tree";
import { type PanelPlace, PanelTree } from "../sidebar/community/place";

export function useFoldEntries({ key, collapsed }: FilteredChannelGroup, { orgId }: PanelPlace): MenuGroup {
  const engine = useEngine();
  const tree = useContext(PanelTree);
  const fold = (groupKey: string, next: boolean) =>
    void changePreferences(engine, orgId, { op: "collapse", key: groupKey, collapsed: next });
  const foldAll = () => {
    // Read at the click, so it reflects changes made since the render. A community without stored
    // preferences counts as having nothing folded.
    const folded = engine.state.get().nav[orgId]?.collapsed ?? [];
    // Sends changes only for groups still open: with groups a, b and c and b already folded, two
    // changes go out, for a and c.
    for (const group of tree) if (!folded.includes(group.key)) fold(group.key, true);
  };
  return [
    {
      label: collapsed ? "Expand" : "Collapse",
      icon: collapsed ? ChevronDown : ChevronRight,
      onSelect: () => fold(key, !collapsed),
    },
    { label: "Collapse all categories", icon: ChevronsDownUp, onSelect: foldAll },
  ];
}
