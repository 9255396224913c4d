/** Which messages are kept, and where. */
import { OFFICIAL_BOT_LIMITS as LIMITS } from "../../../../contract/bots/official/bot-settings";
import { SelectField } from "../../../application/ui/forms/select-field";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { pluralize } from "../../../i18n/pluralize";
import { BotSettingField, ChannelPicker, ExcludedChannelsPicker } from "../setting-fields";
import type { EditorProps } from "./editor";

/**
 * Built once when the module loads, since the limits don't depend on a community. The value stays
 * a number for change, and the label is for reading: 7 becomes { value: 7, label: "7 stars" }.
 */
const THRESHOLDS = LIMITS.starThresholds.map((value) => {
  return { value, label: pluralize(value, "star") };
});

/**
 * Holds no draft. Each control hands change an object with its own key alone, so moving the
 * threshold says nothing about the emoji or the channels.
 */
export function StarboardSettingsEditor({
  settings,
  change,
  community: { orgId },
}: EditorProps<"starboard">) {
  // An emoji of null means that none is set. The input needs a string, so null is shown as "", and
  // an emptied input goes back as null: change never gets an empty string from here. The input's
  // maxLength counts UTF-16 units, by which ⭐ takes one and 🌟 takes two.
  const { channelId, threshold, emoji, selfStar, excludeChannelIds } = settings;
  return (
    <>
      <BotSettingField label="Starboard channel" hint="Starboard stays quiet until you pick one.">
        <ChannelPicker
          orgId={orgId}
          label="Starboard channel"
          value={channelId}
          none="Pick the starboard channel"
          onChange={(id) => change({ channelId: id })}
        />
      </BotSettingField>
      <SelectField<number>
        label="Stars needed"
        options={THRESHOLDS}
        value={threshold}
        onValue={(value) => change({ threshold: value })}
      />
      <BotSettingField label="Star emoji" hint="Instead of ⭐ and 🌟.">
        <input
          className="input emoji"
          aria-label="Star emoji"
          placeholder="⭐"
          maxLength={LIMITS.emoji}
          value={emoji ?? ""}
          onChange={(event) => change({ emoji: event.target.value || null })}
        />
      </BotSettingField>
      <SwitchSetting
        title="Star your own messages"
        hint="People's stars on their own messages count too."
        on={selfStar}
        onChange={(on) => change({ selfStar: on })}
      />
      <BotSettingField label="Channels left out">
        <ExcludedChannelsPicker
          orgId={orgId}
          label="Leave a channel out of the starboard"
          value={excludeChannelIds}
          most={LIMITS.excludedChannels}
          onChange={(ids) => change({ excludeChannelIds: ids })}
        />
      </BotSettingField>
    </>
  );
}
