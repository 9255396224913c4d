/** What can be done with a channel from its row. */
import { AnchoredMenu, type MenuAnchor, type MenuGroup } from "../../application/ui/menus/menu";
import type { ChannelRow } from "../../community/channels/channel-tree";
import type { PanelPlace } from "../sidebar/community/place";
import { useChannelEndEntries, useChannelSettingsEntries } from "./channel-settings";
import { useCopyEntries } from "./copying";
import { useHideEntries } from "./hiding";
import { useChannelMoveEntries } from "./moving";
import { useMuteEntries } from "./muting";
import { useChannelReadEntries } from "./reading";
import { useStarEntries } from "./starring";

interface ChannelMenuProps {
  row: ChannelRow;
  place: PanelPlace;
  menu: MenuAnchor;
}

/**
 * What those who manage the channel can do comes in two parts, with the moves between them:
 * settings before, archiving and deleting at the very end.
 */
export function ChannelMenu({ row, place, menu }: ChannelMenuProps) {
  const { orgId } = place;
  // The same text labels the menu and names the channel in the mute entries: "lounge" becomes
  // "#lounge".
  const title = `#${row.name}`;
  // The read and mute entries take a list of channels, as they also serve whole categories, so the
  // single row is wrapped in an array.
  const entries: MenuGroup = [
    useChannelReadEntries([row]),
    useStarEntries(orgId, row),
    useMuteEntries({ what: "channel", title, channels: [row] }, place),
    useHideEntries(orgId, row.id),
    useCopyEntries("channel", row),
    useChannelSettingsEntries(row, place),
    "separator",
    useChannelMoveEntries(row, place),
    "separator",
    useChannelEndEntries(row, place),
  ];
  return <AnchoredMenu menu={menu} label={title} entries={entries} />;
}
