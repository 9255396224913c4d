/** Where the log is written, and what stays out of it. */
import { OFFICIAL_BOT_LIMITS as LIMITS } from "../../../../contract/bots/official/bot-settings";
import { useAppState } from "../../../application/state/engine-context";
import { listCommunityChannelRows } from "../../../community/channels/channel-tree";
import { BotSettingField, ChannelPicker, ExcludedChannelsPicker } from "../setting-fields";
import type { EditorProps } from "./editor";

/**
 * Edits where the logger bot writes and which channels it leaves out. Each picker sends its own
 * member through change and nothing is kept here. The channel list of the app's state is read as
 * well, to warn when the chosen log channel is open to others.
 */
export function LoggerSettingsEditor({ settings, change, community: { orgId } }: EditorProps<"logger">) {
  const { channelId, memberChannelId, excludeChannelIds } = settings;
  // Finds the name to warn about. With no channel picked, or one that isn't among the community's
  // rows, the result is undefined and there is no warning.
  const openChannel = useAppState((state) => {
    const channel = listCommunityChannelRows(state, orgId).find(({ id }) => id === channelId);
    // Every kind but PRIVATE counts as open, so a new kind of channel would be warned about too.
    return channel && channel.kind !== "PRIVATE" ? channel.name : null;
  });
  // A null memberChannelId is a valid choice and means the log channel, whereas a null channelId
  // means that nothing is logged yet.
  return (
    <>
      <BotSettingField label="Log channel" hint="Logger stays quiet until you pick one.">
        <ChannelPicker
          orgId={orgId}
          label="Log channel"
          value={channelId}
          none="Pick the log channel"
          onChange={(id) => change({ channelId: id })}
        />
        {openChannel && (
          <p className="banner warning" role="status">
            #{openChannel} isn't private: everyone there can read the log. A private channel is best.
          </p>
        )}
      </BotSettingField>
      <BotSettingField
        label="Member events in their own channel"
        hint="Joins, leaves, kicks, bans, timeouts and role changes."
      >
        <ChannelPicker
          orgId={orgId}
          label="Member events in their own channel"
          value={memberChannelId}
          none="Same as the log channel"
          onChange={(id) => change({ memberChannelId: id })}
        />
      </BotSettingField>
      <BotSettingField label="Channels left out">
        <ExcludedChannelsPicker
          orgId={orgId}
          label="Leave a channel out of the log"
          value={excludeChannelIds}
          most={LIMITS.excludedChannels}
          onChange={(ids) => change({ excludeChannelIds: ids })}
        />
      </BotSettingField>
    </>
  );
}
