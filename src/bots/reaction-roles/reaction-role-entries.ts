/*
 * Builds the menu group that opens the reaction roles dialog from a message, or a group whose one
 * entry is false. The checks build on each other: the server must have the feature and the message
 * must be a text with a server time, and just then is the community looked up for the member's
 * permissions.
 */
import { ShieldCheck } from "lucide-react";
import type { LocalMessage } from "../../application/messages/local-message";
import { useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { holdsPermission, useOrgDetail } from "../../community/permissions/access";
import { useMessagePlace } from "../../conversation/message/message-place";
import { isTextMessage } from "../../conversation/message/text-message";
import type { ShowMessageDialog } from "../../conversation/message-dialogs/message-dialog";

const ReactionRolesDialog = lazyDialog(() => import("./reaction-roles-dialog"));

/** For who may hand out roles in the message's community. */
export function useReactionRoleEntries(message: LocalMessage, show: ShowMessageDialog): MenuGroup {
  const { orgId } = useMessagePlace();
  const isOffered = useServerFeature("reaction-roles");
  const isMeant = isOffered && isTextMessage(message) && message.serverTs !== null;
  // Null stands for "no community" here, as the hook itself can't be skipped.
  const { detail } = useOrgDetail(isMeant ? orgId : null);
  // Until the detail is there, the entry stays away.
  const mayGive =
    detail !== null &&
    (detail.permissions.canAssignRoles || holdsPermission(detail.permissions, "roles.assign"));
  return [
    isMeant &&
      mayGive && {
        label: "Reaction roles…",
        icon: ShieldCheck,
        onSelect: () => show(ReactionRolesDialog),
      },
  ];
}
