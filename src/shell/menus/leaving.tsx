import { LogOut } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { LeaveCommunityDialog } from "../sidebar/community/leave-community-dialog";

/** An owner can't leave. */
export function leaveEntries({ id, name, myRole }: Org, show: ShowDialog): MenuGroup {
  const leave = () => show((onClose) => <LeaveCommunityDialog orgId={id} name={name} onClose={onClose} />);
  return [myRole !== "OWNER" && { label: "Leave community", icon: LogOut, danger: true, onSelect: leave }];
}
