import { Signature } from "lucide-react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";

const NicknameDialog = lazyDialog(() => import("../../community/members/nickname-dialog"));

/** The user's own in this community. */
export function useNicknameEntries(orgId: string, show: ShowDialog): MenuGroup {
  const { userId } = useEngine().device;
  const isOffered = useServerFeature("community-permissions");
  const change = () => show((onClose) => <NicknameDialog orgId={orgId} userId={userId} onClose={onClose} />);
  return [isOffered && { label: "Change nickname", icon: Signature, onSelect: change }];
}
