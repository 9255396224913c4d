/** What is wrong with a bot's settings, in words for who fills them in. The service refuses the same. */
import { parseLoneShortcode } from "../../messages/expression-rules";
import { isEmoji } from "../../text/emoji";
import {
  type BotSettings,
  type CustomCommand,
  OFFICIAL_BOT_LIMITS as LIMITS,
  type RoleReward,
  type SetUpBot,
} from "./bot-settings";

/** Those of the service's bots themselves: a community's own can't have their names. */
export const BUILT_IN_BOT_COMMANDS = [
  "8ball",
  "roll",
  "flip",
  "choose",
  "afk",
  "help",
  "rank",
  "top",
  "giveaway",
  "gend",
  "greroll",
  "wordy",
] as const;

/**
 * Members are optional because giveaways and wordy have no rules: their settings pass through
 * unchanged and never have a problem.
 */
type Rules = { [Key in SetUpBot]?: Rule<BotSettings[Key]> };

interface Rule<Settings> {
  /** As it is saved, whatever blanks were typed around it. */
  tidy?: (settings: Settings) => Settings;
  /**
   * Null means that the settings can be saved.
   */
  problem: (settings: Settings) => string | null;
}

const RULES: Rules = {
  welcomer: {
    // The messages are trimmed but blank ones stay in the list, so that the check can point them
    // out instead of dropping them silently.
    tidy: (settings) => ({
      ...settings,
      messages: settings.messages.map((message) => message.trim()),
      goodbye: textOrNone(settings.goodbye),
    }),
    problem: welcomerProblem,
  },
  helper: {
    // Names are saved in the same form in which they are compared: " !Hug " becomes "hug".
    tidy: ({ commands }) => ({
      commands: commands.map(({ name, response }) => ({
        name: commandName(name),
        response: response.trim(),
      })),
    }),
    problem: helperProblem,
  },
  levels: {
    tidy: (settings) => ({ ...settings, levelUpMessage: textOrNone(settings.levelUpMessage) }),
    problem: levelsProblem,
  },
  logger: { problem: ({ excludeChannelIds }) => excludedProblem(excludeChannelIds) },
  starboard: {
    // A cleared field becomes null, which the check takes as the usual star.
    tidy: (settings) => ({ ...settings, emoji: textOrNone(settings.emoji) }),
    problem: starboardProblem,
  },
};

function rulesOf<Key extends SetUpBot>(key: Key): Rule<BotSettings[Key]> | undefined {
  // The compiler can't tell that a generic key and the rule found under it belong together, so the
  // cast says so.
  return RULES[key] as Rule<BotSettings[Key]> | undefined;
}

export function normalizeOfficialBotSettings<Key extends SetUpBot>(
  key: Key,
  settings: BotSettings[Key],
): BotSettings[Key] {
  // Falls back to the very object it was given where a bot has no rules or nothing to tidy, as
  // with the logger; otherwise the answer is a new object.
  return rulesOf(key)?.tidy?.(settings) ?? settings;
}

/** The first problem of tidy settings. */
export function validateOfficialBotSettings<Key extends SetUpBot>(
  key: Key,
  settings: BotSettings[Key],
): string | null {
  return rulesOf(key)?.problem(settings) ?? null;
}

/**
 * Looks at the length alone, so an empty name passes.
 */
export function validateLookName(name: string): string | null {
  return isLonger(name, LIMITS.lookName) ? `Keep the name to ${LIMITS.lookName} characters.` : null;
}

/**
 * Counts code points without the space around them, so most simple emoji are one and joined ones
 * are several. Text of exactly the longest length still fits, and null is never too long.
 */
export function isLonger(text: string | null, longest: number): boolean {
  return text !== null && [...text.trim()].length > longest;
}

function textOrNone(text: string | null): string | null {
  // Uses || and not ??, because a text of blanks trims to "" and has to become null as well.
  return text?.trim() || null;
}

function welcomerProblem({ messages, goodbye }: BotSettings["welcomer"]): string | null {
  const { welcomeLines, welcomeMessage } = LIMITS;
  if (messages.length === 0) return "Write a greeting.";
  if (messages.length > welcomeLines) return `Up to ${welcomeLines} greetings.`;
  // Trims once more, so blank greetings are also found in settings that weren't tidied.
  if (messages.some((message) => !message.trim())) return "A greeting is empty: write it or remove it.";
  if (messages.some((message) => isLonger(message, welcomeMessage))) {
    return `Keep each greeting to ${welcomeMessage} characters.`;
  }
  return isLonger(goodbye, welcomeMessage) ? `Keep the goodbye to ${welcomeMessage} characters.` : null;
}

/** As it is typed in a message, after the "!". */
function commandName(name: string): string {
  return name.trim().toLowerCase().replace(/^!/, "");
}

function helperProblem({ commands }: BotSettings["helper"]): string | null {
  if (commands.length > LIMITS.customCommands) return `Up to ${LIMITS.customCommands} commands.`;
  // Each command is compared with those before it only, so of two equal names the later one gets
  // the complaint. With "hug" and "!Hug" the second answers "There's already a !hug."
  const problems = commands.map((command, at) => commandProblem(command, commands.slice(0, at)));
  return problems.find((problem) => problem !== null) ?? null;
}

function commandProblem(
  { name: typed, response }: CustomCommand,
  earlier: readonly CustomCommand[],
): string | null {
  const { customCommandName, customResponse } = LIMITS;
  const name = commandName(typed);
  // Comes first because the sentences after it quote the name.
  if (name === "") return "Give the command a name.";
  if (!/^[a-z0-9_-]+$/.test(name)) return `!${name}: use letters, digits, - and _ only.`;
  if (isLonger(name, customCommandName)) return `!${name}: keep the name to ${customCommandName} characters.`;
  if (BUILT_IN_BOT_COMMANDS.some((known) => known === name)) return `!${name} is already a built-in command.`;
  // The earlier name goes through the same tidying, so a difference in case or a leading "!"
  // doesn't hide a repeat.
  if (earlier.some((other) => commandName(other.name) === name)) return `There's already a !${name}.`;
  if (!response.trim()) return `!${name} needs an answer.`;
  return isLonger(response, customResponse)
    ? `!${name}: keep the answer to ${customResponse} characters.`
    : null;
}

function levelsProblem({ boost, roleRewards, levelUpMessage }: BotSettings["levels"]): string | null {
  if (!LIMITS.xpBoosts.some((known) => known === boost)) return "Pick an XP boost of 1×, 1.5× or 2×.";
  if (roleRewards.length > LIMITS.roleRewards) return `Up to ${LIMITS.roleRewards} role rewards.`;
  // Runs before the search for repeats: two rows without a role would otherwise be called
  // repeated, though what they lack is a role.
  const problem = roleRewards.map(rewardProblem).find((one) => one !== null);
  if (problem) return problem;
  // The set drops repeats: roles a, b, a leave 2 of 3. Only roles are compared, so two different
  // roles may share a level.
  if (new Set(roleRewards.map(({ roleId }) => roleId)).size < roleRewards.length) {
    return "Each role can be a reward once.";
  }
  // The level-up message shares the limit of the greetings, 300 characters.
  return isLonger(levelUpMessage, LIMITS.welcomeMessage)
    ? `Keep the level-up message to ${LIMITS.welcomeMessage} characters.`
    : null;
}

function rewardProblem({ level, roleId }: RoleReward): string | null {
  // Both ends count, so 1 and 500 pass; 0, 2.5 and NaN don't.
  const isLevel = Number.isInteger(level) && level >= 1 && level <= LIMITS.maxLevel;
  if (!isLevel) return `Levels go from 1 to ${LIMITS.maxLevel}.`;
  return roleId ? null : `Pick a role for level ${level}.`;
}

/**
 * Shared by the logger and the starboard, so both keep the same limit of 25 channels.
 */
function excludedProblem(channelIds: readonly string[]): string | null {
  return channelIds.length > LIMITS.excludedChannels
    ? `Leave out up to ${LIMITS.excludedChannels} channels.`
    : null;
}

function starboardProblem({ threshold, emoji, excludeChannelIds }: BotSettings["starboard"]): string | null {
  if (!LIMITS.starThresholds.some((known) => known === threshold))
    return "Pick how many stars a message needs.";
  if (isLonger(emoji, LIMITS.emoji)) return "That emoji is too long.";
  // Nobody can react with anything else, and the starboard would stay quiet.
  const isStar = emoji === null || isEmoji(emoji) || parseLoneShortcode(emoji) !== null;
  // The excluded channels are looked at last, once the star itself is good.
  return isStar ? excludedProblem(excludeChannelIds) : "Pick one emoji as the star.";
}
