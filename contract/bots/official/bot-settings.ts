/** How a community can set up the service's own bots, and what holds until it does. */
import * as v from "valibot";
import { lenient, orNull, record } from "../../reading/record";

/** Lengths in characters, where an emoji is one. */
export const OFFICIAL_BOT_LIMITS = {
  lookName: 32,
  welcomeMessage: 300,
  welcomeLines: 10,
  customCommands: 25,
  customCommandName: 32,
  customResponse: 500,
  roleRewards: 20,
  maxLevel: 500,
  excludedChannels: 25,
  starThresholds: [1, 2, 3, 4, 5, 7, 10, 15, 20, 30],
  defaultStarThreshold: 5,
  xpBoosts: [1, 1.5, 2],
  emoji: 64,
  alertWatches: 25,
  alertMessage: 300,
  giveawayWinners: 20,
  giveawayDays: 30,
} as const;

const DEFAULT_GREETING = "Welcome to {server}, {user}! 👋";

const idOrNone = orNull(v.string());
const textOrNone = orNull(v.string());
const ids = v.optional(v.array(v.string()), []);

const CustomCommand = record({ name: v.string(), response: v.string() });
export type CustomCommand = v.InferOutput<typeof CustomCommand>;
const RoleReward = record({ level: v.number(), roleId: v.string() });
export type RoleReward = v.InferOutput<typeof RoleReward>;

/** Each member has its default. What else the service keeps there is none of this app's business. */
const FORMS = {
  welcomer: record({
    /** None finds the community's #general. */
    channelId: idOrNone,
    messages: v.optional(v.array(v.string()), () => [DEFAULT_GREETING]),
    goodbye: textOrNone,
  }),
  helper: record({ commands: v.optional(v.array(CustomCommand), []) }),
  levels: record({
    announce: v.optional(v.boolean(), true),
    /** None announces where the member writes. */
    announceChannelId: idOrNone,
    boost: v.optional(v.number(), 1),
    roleRewards: v.optional(v.array(RoleReward), []),
    levelUpMessage: textOrNone,
  }),
  logger: record({ channelId: idOrNone, memberChannelId: idOrNone, excludeChannelIds: ids }),
  starboard: record({
    channelId: idOrNone,
    threshold: v.optional(v.number(), OFFICIAL_BOT_LIMITS.defaultStarThreshold),
    /** Counts in place of the usual stars. */
    emoji: textOrNone,
    selfStar: v.optional(v.boolean(), false),
    excludeChannelIds: ids,
  }),
  giveaways: record({ requiredRoleId: idOrNone }),
  wordy: record({ channelId: idOrNone }),
};

export type SetUpBot = keyof typeof FORMS;
export type BotSettings = { [Key in SetUpBot]: v.InferOutput<(typeof FORMS)[Key]> };

export function hasBotSettings(key: string): key is SetUpBot {
  return Object.hasOwn(FORMS, key);
}

/** Null where a member isn't what it has to be. */
export function readBotSettings<Key extends SetUpBot>(key: Key, settings: object): BotSettings[Key] | null {
  const read = v.safeParse<v.GenericSchema>(FORMS[key], settings);
  return read.success ? (read.output as BotSettings[Key]) : null;
}

/** What is kept over the defaults. A member that can't be read has its default. */
export function withBotDefaults<Key extends SetUpBot>(key: Key, settings: object | null): BotSettings[Key] {
  const members = Object.entries<v.GenericSchema>(FORMS[key].entries);
  const forgiving = members.map(([name, form]) => [name, lenient(form, () => v.getDefault(form))]);
  return v.parse(record(Object.fromEntries(forgiving)), settings ?? {}) as BotSettings[Key];
}
