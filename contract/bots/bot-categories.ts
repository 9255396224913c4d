/** What bots are for, as their makers sort them and communities look for them. */
export const BOT_CATEGORY_LABELS = {
  moderation: "Moderation",
  fun: "Fun",
  games: "Games",
  utility: "Utility",
  music: "Music",
  economy: "Economy",
  social: "Social",
  ai: "AI",
  other: "Other",
} as const;
export type BotCategory = keyof typeof BOT_CATEGORY_LABELS;
export const BOT_CATEGORIES = Object.keys(BOT_CATEGORY_LABELS) as BotCategory[];

export const BOT_DIRECTORY_SORTS = { most_used: "Most used", newest: "Newest", a_z: "A to Z" } as const;
export type BotDirectorySort = keyof typeof BOT_DIRECTORY_SORTS;

export const LONGEST_BOT_DESCRIPTION = 200;
export const LONGEST_BOT_SEARCH = 60;
