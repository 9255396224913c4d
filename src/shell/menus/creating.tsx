/** New channels, categories and events, for those who may make them. */
import { CalendarPlus, FolderPlus, Plus } from "lucide-react";
import { useServerFeature } from "../../application/state/engine-context";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { CreateChannelDialog } from "../../community/channels/create-channel-dialog";
import { useOrgDetail } from "../../community/permissions/access";
import { CategoryDialog } from "../sidebar/community/category-dialogs";
import { openCommunitySettings } from "./community-places";

export function useCreateEntries(orgId: string, show: ShowDialog): MenuGroup {
  const { perms } = useOrgDetail(orgId);
  const createCategory = () => show((onClose) => <CategoryDialog orgId={orgId} onClose={onClose} />);
  return [
    perms.canCreateChannels && {
      label: "Create channel",
      icon: Plus,
      onSelect: () => askForChannel(orgId, null, show),
    },
    perms.canCreateTop && { label: "Create category", icon: FolderPlus, onSelect: createCategory },
  ];
}

/** Events are planned where the others stand. */
export function useEventEntries(orgId: string): MenuGroup {
  const isOffered = useServerFeature("meetings");
  const open = () => openCommunitySettings(orgId, "meetings");
  return [isOffered && { label: "Create event", icon: CalendarPlus, onSelect: open }];
}

/** Opens the dialog for a new channel, at the category that it was asked for. */
export function askForChannel(orgId: string, categoryId: string | null, show: ShowDialog): void {
  show((onClose) => <CreateChannelDialog orgId={orgId} startsAt={categoryId} onClose={onClose} />);
}
