/** What can be done with a category of channels, or with the channels without one. */
import { Plus } from "lucide-react";
import { AnchoredMenu, type MenuAnchor, type MenuGroup } from "../../application/ui/menus/menu";
import type { FilteredChannelGroup } from "../../community/channels/channel-tree";
import type { PanelPlace } from "../sidebar/community/place";
import { useCategoryNotificationEntries, useCategorySettingsEntries } from "./category-settings";
import { useFoldEntries } from "./folding";
import { useMuteEntries } from "./muting";
import { useChannelReadEntries } from "./reading";

interface CategoryMenuProps {
  group: FilteredChannelGroup;
  title: string;
  place: PanelPlace;
  menu: MenuAnchor;
  /** Null for those who can't make a channel here. */
  onCreate: (() => void) | null;
}

/**
 * The entry hooks are called unconditionally and in a fixed order. The test on onCreate may stand
 * between them because it guards a plain item, not a hook.
 */
export function CategoryMenu({ group, title, place, menu, onCreate }: CategoryMenuProps) {
  const { channels } = group;
  // This title is for the mute entries, apart from the menu's own label. Channels without a
  // category have a null title and are called "channels" there.
  const muted = { what: "category", title: group.title ?? "channels", channels } as const;
  // The separator is nested together with "Create channel…", so when onCreate is null both
  // disappear and no stray line is left.
  const entries: MenuGroup = [
    useChannelReadEntries(channels),
    useFoldEntries(group, place),
    useMuteEntries(muted, place),
    useCategoryNotificationEntries(group, place),
    onCreate && ["separator", { label: "Create channel…", icon: Plus, onSelect: onCreate }],
    useCategorySettingsEntries(group, place),
  ];
  return <AnchoredMenu menu={menu} label={title} entries={entries} />;
}
