/** Bots with a single thing to set. */
import { OFFICIAL_BOT_LIMITS as LIMITS } from "../../../../contract/bots/official/bot-settings";
import { BotSettingField, ChannelPicker, RolePicker } from "../setting-fields";
import type { EditorProps } from "./editor";

/**
 * Gets the picked role's text and makes the sentence under the picker: "Mods" becomes "Only people
 * with Mods".
 */
const describeWinners = (role: string) => `Only people with ${role}`;

/**
 * Keeps no state of its own. The picker shows settings.requiredRoleId, and a pick goes to change
 * as an object with that one key, so the new value comes back through settings on the next render.
 */
export function GiveawaysSettingsEditor({ settings, change, community }: EditorProps<"giveaways">) {
  return (
    <>
      <p className="faint">
        Here: up to {LIMITS.giveawayWinners} winners and {LIMITS.giveawayDays} days per giveaway. Bots never
        win, and winners must still be here.
      </p>
      <BotSettingField label="Who may win" hint="Taken when the giveaway starts.">
        <RolePicker
          orgId={community.orgId}
          label="Role needed to win"
          value={settings.requiredRoleId}
          none="Everyone"
          describe={describeWinners}
          onChange={(requiredRoleId) => change({ requiredRoleId })}
        />
      </BotSettingField>
    </>
  );
}

/**
 * Works as the giveaways editor does: the value comes in through settings, and a pick leaves as {
 * channelId }.
 */
export function WordySettingsEditor({ settings, change, community }: EditorProps<"wordy">) {
  return (
    <BotSettingField
      label="Wordy channel"
      hint="Quiet until you pick one. A new word for everyone at 00:00 UTC, with a recap of the day before."
    >
      <ChannelPicker
        orgId={community.orgId}
        label="Wordy channel"
        value={settings.channelId}
        none="Pick a channel"
        onChange={(channelId) => change({ channelId })}
      />
    </BotSettingField>
  );
}
