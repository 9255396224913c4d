/** The order of a community's channels and categories, for those who may change it. */
import { ArrowDown, ArrowUp, FolderInput } from "lucide-react";
import { useContext } from "react";
import { moveByOffset } from "../../application/ui/lists/moving";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { type ChannelRow, categoryPositions } from "../../community/channels/channel-tree";
import { MoveChannelDialog } from "../../community/channels/move-channel-dialog";
import { type PanelPlace, PanelTree } from "../sidebar/community/place";

export function useChannelMoveEntries(row: ChannelRow, place: PanelPlace): MenuGroup {
  const { orgId, perms, show, saveLayout } = place;
  const tree = useContext(PanelTree);
  if (!perms.canManageChannels) return [];
  const categories = tree.flatMap(({ categoryId, title }) =>
    categoryId === null ? [] : { id: categoryId, name: title ?? "" },
  );
  const idsIn = (categoryId: string | null) =>
    tree.find((group) => group.categoryId === categoryId)?.channels.map(({ id }) => id) ?? [];
  const openChoice = () =>
    show((onClose) => (
      <MoveChannelDialog
        orgId={orgId}
        channel={row}
        categories={categories}
        siblingsOf={idsIn}
        onClose={onClose}
      />
    ));
  const ids = idsIn(row.categoryId || null);
  return [
    { label: "Move to…", icon: FolderInput, onSelect: openChoice },
    stepEntries(ids, row.id, (moved) => {
      const channels = categoryPositions(row.categoryId, moved);
      saveLayout({ channels }, { id: row.id, tree }, "Couldn't move the channel.");
    }),
  ];
}

export function useCategoryMoveEntries(categoryId: string | null, { saveLayout }: PanelPlace): MenuGroup {
  const tree = useContext(PanelTree);
  if (categoryId === null) return [];
  const ids = tree.flatMap((group) => group.categoryId ?? []);
  return stepEntries(ids, categoryId, (categories) =>
    saveLayout({ categories }, { id: categoryId, tree }, "Couldn't move the category."),
  );
}

function stepEntries(ids: readonly string[], id: string, save: (moved: string[]) => void): MenuGroup {
  const move = (offset: number) => save(moveByOffset(ids, id, offset));
  return [
    id !== ids[0] && { label: "Move up", icon: ArrowUp, onSelect: () => move(-1) },
    id !== ids.at(-1) && { label: "Move down", icon: ArrowDown, onSelect: () => move(1) },
  ];
}
