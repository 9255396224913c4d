/** What can be done with a category itself. The channels without one have nothing of this. */
import { Bell, Pencil, Trash2 } from "lucide-react";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { type ChannelGroup, getCommunityCategories } from "../../community/channels/channel-tree";
import { CategoryDialog, DeleteCategoryDialog } from "../sidebar/community/category-dialogs";
import { CategoryNotificationsDialog } from "../sidebar/community/category-notifications-dialog";
import type { PanelPlace } from "../sidebar/community/place";
import { useCategoryMoveEntries } from "./moving";
import { permissionsEntry } from "./permissions";

/**
 * Turns a group into what the dialogs take. A null categoryId gives null, on which both hooks
 * below return an empty group. A category "c1" with a null title becomes id "c1" with an empty
 * name.
 */
function categoryOf({ categoryId, title }: ChannelGroup) {
  return categoryId === null ? null : { id: categoryId, name: title ?? "" };
}

/**
 * Needs no right to manage anything, since these are the user's own settings: a real category and
 * the server feature are enough.
 */
export function useCategoryNotificationEntries(group: ChannelGroup, { orgId, show }: PanelPlace): MenuGroup {
  const isOffered = useServerFeature("channel-preferences");
  const category = categoryOf(group);
  if (!category || !isOffered) return [];
  const open = () =>
    show((onClose) => <CategoryNotificationsDialog orgId={orgId} category={category} onClose={onClose} />);
  return [{ label: "Notification settings…", icon: Bell, onSelect: open }];
}

/**
 * Two rights must come together: canManage on this very category and canManageChannels in the
 * community. Either one alone gives an empty group.
 */
export function useCategorySettingsEntries(group: ChannelGroup, place: PanelPlace): MenuGroup {
  const { orgId, perms, show } = place;
  // Reduces the community's categories to one yes or no. For the channels without a category no id
  // matches null, so the answer is no.
  const isManaged = useAppState((state) =>
    getCommunityCategories(state, orgId).some(({ id, canManage }) => id === group.categoryId && canManage),
  );
  const category = categoryOf(group);
  // Must stay above the early return although its result may go unused: a hook that is skipped in
  // some renders breaks React's hook order.
  const moves = useCategoryMoveEntries(group.categoryId, place);
  if (!category || !isManaged || !perms.canManageChannels) return [];
  const rename = () =>
    show((onClose) => <CategoryDialog orgId={orgId} category={category} onClose={onClose} />);
  const remove = () =>
    show((onClose) => <DeleteCategoryDialog orgId={orgId} category={category} onClose={onClose} />);
  // The moves are a group of their own, nested as one element, and deleting stands last behind a
  // separator.
  return [
    { label: "Rename category…", icon: Pencil, onSelect: rename },
    permissionsEntry(category.name, { type: "category", id: category.id }, place),
    moves,
    "separator",
    { label: "Delete category…", icon: Trash2, danger: true, onSelect: remove },
  ];
}
