import { Bell, BellOff } from "lucide-react";
import { communityMutedUntil } from "../../../contract/conversations/notify-rules";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { allJoinedMuted, type ChannelRow, channelsToToggleMute } from "../../community/channels/channel-tree";
import { ChannelMuteDialog, muteForever, unmute } from "../sidebar/community/channel-mute-dialog";
import type { PanelPlace } from "../sidebar/community/place";

interface Muted {
  what: "channel" | "category";
  title: string;
  channels: readonly ChannelRow[];
}

/** For one channel, or for those of a category that the user is in. */
export function useMuteEntries(
  { what, title, channels }: Muted,
  { orgId, show }: Pick<PanelPlace, "orgId" | "show">,
): MenuGroup {
  const engine = useEngine();
  const isAllMuted = useAppState(({ nav }) => communityMutedUntil(nav[orgId]) !== null);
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
        ? {
            label: `Unmute ${what}`,
            // It would stay silent, and have a level of its own once the others are heard again.
            disabled: isAllMuted,
            hint: isAllMuted ? "The community is muted" : undefined,
            icon: Bell,
            onSelect: () => unmute(engine, changed),
          }
        : { label: `Mute ${what}…`, icon: BellOff, onSelect: mute }),
  ];
}
