/** The ways into communities: for others, and for the user. */
import { LogIn, UserPlus } from "lucide-react";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { useOrgDetail } from "../../community/permissions/access";

/**
 * Holds false instead of an item for those who may not invite.
 */
export function useInviteEntries(orgId: string): MenuGroup {
  const dialogs = useShellDialogs();
  const { canInvite } = useOrgDetail(orgId).perms;
  return [
    canInvite && {
      label: "Invite people",
      icon: UserPlus,
      // Opens one of the shell's shared dialogs by its kind, so no show function has to be passed
      // in. The id says which community the people are added to.
      onSelect: () => dialogs.open({ kind: "addMembers", orgId }),
    },
  ];
}

/**
 * Takes no community and checks no right, as joining another doesn't depend on the one whose menu
 * is open.
 */
export function useJoinEntries(): MenuGroup {
  const dialogs = useShellDialogs();
  return [
    {
      label: "Join another with a code",
      icon: LogIn,
      onSelect: () => dialogs.open({ kind: "joinWorkspace" }),
    },
  ];
}
