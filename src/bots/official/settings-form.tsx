/** The settings of one bot, saved together. Who may not change them sees them locked. */
import type { ComponentType } from "react";
import {
  type BotSettings,
  type SetUpBot,
  withBotDefaults,
} from "../../../contract/bots/official/bot-settings";
import {
  normalizeOfficialBotSettings,
  validateOfficialBotSettings,
} from "../../../contract/bots/official/settings-problems";
import { ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { changedMembers } from "../../application/ui/settings/json-equal";
import { useDraft } from "../../application/ui/settings/use-draft";
import { describeOfficialBotError } from "./bot-words";
import type { BotCommunity, EditorProps } from "./editors/editor";
import { HelperSettingsEditor } from "./editors/helper-editor";
import { LevelsSettingsEditor } from "./editors/levels-editor";
import { LoggerSettingsEditor } from "./editors/logger-editor";
import { GiveawaysSettingsEditor, WordySettingsEditor } from "./editors/small-editors";
import { StarboardSettingsEditor } from "./editors/starboard-editor";
import { WelcomerSettingsEditor } from "./editors/welcomer-editor";
import { type CommunityOfficialBot, officialBots, updateOfficialBot } from "./official-bots-api";

interface Form<Key extends SetUpBot> {
  Editor: ComponentType<EditorProps<Key>>;
  /** What the fields are called, to tell which of them somebody else has changed. */
  names: Readonly<Record<keyof BotSettings[Key], string>>;
}

/**
 * The mapped type ties each editor to the settings of its own key, and names must cover every
 * member of them. A bot added to SetUpBot, or a setting added to a bot, doesn't compile until it
 * has its entry here.
 */
const FORMS: { readonly [Key in SetUpBot]: Form<Key> } = {
  welcomer: {
    Editor: WelcomerSettingsEditor,
    names: { channelId: "Welcome channel", messages: "Greetings", goodbye: "Goodbye" },
  },
  helper: { Editor: HelperSettingsEditor, names: { commands: "Your own commands" } },
  levels: {
    Editor: LevelsSettingsEditor,
    names: {
      announce: "Announce level-ups",
      announceChannelId: "Announce in",
      boost: "XP boost",
      roleRewards: "Role rewards",
      levelUpMessage: "Level-up message",
    },
  },
  logger: {
    Editor: LoggerSettingsEditor,
    names: {
      channelId: "Log channel",
      memberChannelId: "Member events",
      excludeChannelIds: "Channels left out",
    },
  },
  starboard: {
    Editor: StarboardSettingsEditor,
    names: {
      channelId: "Starboard channel",
      threshold: "Stars needed",
      emoji: "Star emoji",
      selfStar: "Star your own messages",
      excludeChannelIds: "Channels left out",
    },
  },
  giveaways: { Editor: GiveawaysSettingsEditor, names: { requiredRoleId: "Who may win" } },
  wordy: { Editor: WordySettingsEditor, names: { channelId: "Wordy channel" } },
};

interface SettingsProps<Key extends SetUpBot> {
  botKey: Key;
  /**
   * Null where the community has no record of this bot; the editors then show the defaults, and
   * the bot counts as off.
   */
  bot: CommunityOfficialBot | null;
  community: BotCommunity;
}

/**
 * Edits gather in the draft and reach the service when it is saved. The Editor itself holds no
 * stored settings: it shows draft.value and reports through draft.change.
 */
export function OfficialBotSettingsEditor<Key extends SetUpBot>(props: SettingsProps<Key>) {
  const { botKey, bot, community } = props;
  const engine = useEngine();
  const { orgId } = community;
  // The annotation keeps Editor and names bound to the same Key, so the draft's value fits the
  // props of the Editor that is rendered.
  const { Editor, names }: Form<Key> = FORMS[botKey];
  // Fills in the defaults for a missing bot as well as for missing settings. The draft starts from
  // this, and save measures against it.
  const read = (stored: CommunityOfficialBot | null) => withBotDefaults(botKey, stored?.settings ?? null);
  const draft = useDraft({
    stored: bot,
    read,
    // Asks for the list again instead of using the bot from the props, so that the draft can be
    // held against what others have saved meanwhile. A bot that is no longer offered comes back as
    // null.
    load: async () => {
      const { offered } = await officialBots(engine).reload(orgId);
      return offered.find(({ entry }) => entry.key === botKey)?.bot ?? null;
    },
    looksFirst: true,
    // The order matters: the value is normalized first, so the check judges exactly what would be
    // sent. A problem is thrown before any request is made, as a ReadableError that carries its
    // text to the reader.
    save: async (value, base) => {
      const next = normalizeOfficialBotSettings(botKey, value);
      const problem = validateOfficialBotSettings(botKey, next);
      if (problem) throw new ReadableError(problem);
      // The base goes through read too, so both sides have their defaults. Held against the bare
      // stored settings, defaults that were never stored would look like changes.
      const settings = changedMembers(read(base), next);
      // Names the revision that the edits were made from. It is undefined for a bot without a
      // record.
      return updateOfficialBot(engine, orgId, botKey, { settings, baseRev: base?.settingsRev });
    },
    describe: describeOfficialBotError,
  });
  return (
    <DraftForm draft={draft} names={names}>
      <Editor
        settings={draft.value}
        change={draft.change}
        community={community}
        enabled={bot?.enabled ?? false}
        isDirty={draft.isDirty}
      />
    </DraftForm>
  );
}

/**
 * Uses the same Editor without a draft, so it follows the bot from the props at each render. The
 * disabled fieldset switches off the native controls inside it, and the empty change swallows
 * whatever a control might still report.
 */
export function LockedBotSettings<Key extends SetUpBot>({ botKey, bot, community }: SettingsProps<Key>) {
  const { Editor }: Form<Key> = FORMS[botKey];
  return (
    <fieldset className="draft-form" disabled>
      <Editor
        settings={withBotDefaults(botKey, bot?.settings ?? null)}
        change={() => {}}
        community={community}
        enabled={bot?.enabled ?? false}
        isDirty={false}
      />
    </fieldset>
  );
}
