/** How taking part is counted, cheered and rewarded. */
import { useState } from "react";
import {
  OFFICIAL_BOT_LIMITS as LIMITS,
  type RoleReward,
} from "../../../../contract/bots/official/bot-settings";
import { LEVEL_UP_PLACEHOLDERS } from "../../../../contract/bots/official/bot-texts";
import { AddButton } from "../../../application/ui/forms/add-button";
import { OptionStrip } from "../../../application/ui/forms/option-strip";
import { RemoveButton } from "../../../application/ui/forms/remove-button";
import { useRowKeys } from "../../../application/ui/settings/row-keys";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { BotSettingField, ChannelPicker, PlaceholderChips, RolePicker, TextLines } from "../setting-fields";
import type { EditorProps } from "./editor";
import "./levels-editor.css";

/**
 * Edits how the levels bot announces, boosts and rewards. The settings are held by the parent, and
 * each control sends a patch with just its own member through change. Rewards are the exception in
 * size: they go out as a whole new list whenever one row changes. The one thing kept here is the
 * half-typed text of a level field, so that it can be empty for a moment without an empty level
 * reaching the settings.
 */
const LEVELS_BETWEEN = 5;

/**
 * Turning announcements off hides the channel picker but leaves the chosen channel in the
 * settings, so it is there again when they are turned back on. An emptied level-up message is
 * saved as null, which stands for the bot's own line, and the field shows null as empty text.
 */
export function LevelsSettingsEditor({ settings, change, community }: EditorProps<"levels">) {
  const { announce, announceChannelId, boost, levelUpMessage } = settings;
  return (
    <>
      <SwitchSetting
        title="Announce level-ups"
        hint="Levels cheers when someone goes up a level."
        on={announce}
        onChange={(on) => change({ announce: on })}
      />
      {announce && (
        <BotSettingField label="Announce in">
          <ChannelPicker
            orgId={community.orgId}
            label="Announce in"
            value={announceChannelId}
            none="Where they're chatting"
            onChange={(id) => change({ announceChannelId: id })}
          />
        </BotSettingField>
      )}
      <BotSettingField label="XP boost">
        <OptionStrip
          label="XP boost"
          options={LIMITS.xpBoosts.map((value) => ({ value, label: `${value}×` }))}
          value={boost}
          onChange={(value) => change({ boost: value })}
        />
      </BotSettingField>
      <Rewards orgId={community.orgId} rewards={settings.roleRewards} onChange={change} />
      <BotSettingField
        label="Level-up message"
        hint="{user} mentions them, {level} is their new level. Empty: Vantro's own line."
      >
        <TextLines
          label="Level-up message"
          placeholder="🎉 {user} just reached level {level}!"
          longest={LIMITS.welcomeMessage}
          value={levelUpMessage ?? ""}
          onChange={(text) => change({ levelUpMessage: text || null })}
        />
        <PlaceholderChips placeholders={LEVEL_UP_PLACEHOLDERS} />
      </BotSettingField>
    </>
  );
}

interface LevelFieldProps {
  level: number;
  onLevel: (level: number) => void;
}

/** May be empty while somebody types; until there is a new level, the old one counts. */
function LevelField({ level, onLevel }: LevelFieldProps) {
  // Null means that nobody is typing, and the field shows the level from the settings.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <label>
      Level
      <input
        className="input"
        type="number"
        min={1}
        max={LIMITS.maxLevel}
        value={typed ?? level}
        onChange={({ target }) => {
          // Kept as it was typed, before any check. Without this, deleting the last digit would
          // bring the old level straight back and no other could be typed in its place.
          setTyped(target.value);
          // An empty field gives NaN here, and a typed 7.9 gives 7.
          const next = Math.trunc(target.valueAsNumber);
          // NaN and 0 both fail this comparison, so the old level stays in force. There is no
          // upper bound at this point: 501 is passed on and is refused when the settings are
          // validated.
          if (next >= 1) onLevel(next);
        }}
        onBlur={() => setTyped(null)}
      />
    </label>
  );
}

interface RewardsProps {
  orgId: string;
  rewards: readonly RoleReward[];
  onChange: EditorProps<"levels">["change"];
}

/**
 * Draws one row for each reward in the order of the list, which isn't sorted by level: a row would
 * otherwise jump away while its level is being typed.
 */
function Rewards({ orgId, rewards, onChange }: RewardsProps) {
  // Neither level nor role can be the key, since two rewards may have the same level and new ones
  // have no role yet.
  const keys = useRowKeys(rewards);
  // Replaces one reward in a copy of the list. The patch wins over the old values, so a new level
  // keeps the role that was picked.
  const write = (index: number, patch: Partial<RoleReward>) =>
    onChange({ roleRewards: rewards.map((reward, at) => (at === index ? { ...reward, ...patch } : reward)) });
  // The 0 is there for an empty list, where Math.max would otherwise give -Infinity.
  const highest = Math.max(0, ...rewards.map(({ level }) => level));
  // What the add button puts in: 5 for the first reward, 17 after a highest level of 12, and 500
  // after 498, because it never goes past the top level. The empty role id means that none is
  // picked yet, and validation asks for one.
  const next = { level: Math.min(LIMITS.maxLevel, highest + LEVELS_BETWEEN), roleId: "" };
  // The picker knows no role as null and a reward knows it as an empty string, so the value is
  // translated on its way in and out.
  return (
    <BotSettingField
      label={`Role rewards · ${rewards.length} of ${LIMITS.roleRewards}`}
      hint="Reaching the level gives the role. Roles with admin powers can't be given by a bot."
    >
      {rewards.map(({ level, roleId }, index) => (
        <div key={keys[index]} className="setting-fields-row levels-editor-reward">
          <LevelField level={level} onLevel={(next) => write(index, { level: next })} />
          <RolePicker
            orgId={orgId}
            label={`Role for level ${level}`}
            value={roleId || null}
            none="Pick a role"
            gives
            onChange={(id) => write(index, { roleId: id ?? "" })}
          />
          <RemoveButton
            label={`Remove the level ${level} reward`}
            onClick={() => onChange({ roleRewards: rewards.toSpliced(index, 1) })}
          />
        </div>
      ))}
      <AddButton
        label="Add a reward"
        disabled={rewards.length >= LIMITS.roleRewards}
        onClick={() => onChange({ roleRewards: [...rewards, next] })}
      />
    </BotSettingField>
  );
}
