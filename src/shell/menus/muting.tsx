import { Bell, BellOff } from "lucide-react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { allJoinedMuted, type ChannelRow, channelsToToggleMute } from "../../community/channels/channel-tree";
import { ChannelMuteDialog, muteForever, unmute } from "../sidebar/community/channel-mute-dialog";

interface Muted {
  what: "channel" | "category";
  title: string;
  channels: readonly ChannelRow[];
}

/** For one channel, or for those of a category that the user is in. */
export function useMuteEntries({ what, title, channels }: Muted, show: ShowDialog): MenuGroup {
  const engine = useEngine();
  const hasDurations = useServerFeature("channel-preferences");
  const isMuted = allJoinedMuted(channels);
  const ids = channelsToToggleMute(channels, !isMuted);
  const changed = channels.filter(({ id }) => ids.includes(id));
  const mute = () => {
    if (what === "category" && !hasDurations) muteForever(engine, changed);
    else show((onClose) => <ChannelMuteDialog title={title} channels={changed} onClose={onClose} />);
  };
  return [
    changed.length > 0 &&
      (isMuted
        ? { label: `Unmute ${what}`, icon: Bell, onSelect: () => unmute(engine, changed) }
        : { label: `Mute ${what}…`, icon: BellOff, onSelect: mute }),
  ];
}
