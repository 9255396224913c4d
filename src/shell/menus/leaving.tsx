/*
 * Offers the one entry that ends a membership, chosen by the user's role: the owner can delete the
 * community, and anyone else can leave it. Both open a dialog instead of acting at once.
 */
import { LogOut, Trash2 } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { LeaveCommunityDialog } from "../sidebar/community/leave-community-dialog";

/**
 * Loaded through a dynamic import, unlike the dialog for leaving, which is imported statically.
 */
const DeleteCommunityDialog = lazyDialog(() => import("../../community/settings/delete-community-dialog"));

/** An owner ends it for everybody instead. */
export function leaveEntries(org: Org, show: ShowDialog): MenuGroup {
  // No hook is called here, so the early return for the owner is allowed and callers may use this
  // function under a condition.
  const { id, name, myRole } = org;
  if (myRole === "OWNER") {
    const end = () => show((onClose) => <DeleteCommunityDialog org={org} onClose={onClose} />);
    return [{ label: "Delete community", icon: Trash2, danger: true, onSelect: end }];
  }
  const leave = () => show((onClose) => <LeaveCommunityDialog orgId={id} name={name} onClose={onClose} />);
  return [{ label: "Leave community", icon: LogOut, danger: true, onSelect: leave }];
}
