/** The service's own bots in the words in which they are offered. */
import type { BUILT_IN_BOT_COMMANDS } from "../../../contract/bots/official/settings-problems";
import { OFFICIAL_BOTS, type OfficialBot } from "../../bot-records/official-bots";
import type { Service } from "../../service";

/**
 * Holds the fixed texts with which the official bots are offered and joins them with whether each
 * can be had here. CATALOGUE is plain data keyed by bot and doesn't depend on how a community has
 * set anything up. describeCatalogue walks OFFICIAL_BOTS, takes each bot's entry and asks
 * unavailableReason about it, so the order comes from that list and not from the order of the
 * entries. All that matters about the service is whether it has a video site.
 */
interface Entry {
  name: string;
  tagline: string;
  description: string;
  color: string;
  icon: string;
  /**
   * Short claims written by hand. The numbers in them, such as 25 channels, are plain text and
   * aren't taken from any constant, so a changed limit has to be changed here as well.
   */
  features?: readonly string[];
  /** What it might say. */
  sample?: string;
  /**
   * The type ties each usage to the list of built-in commands: an exclamation mark, one of their
   * names, then whatever text follows, even none. So !roll 2d6 is roll followed by its dice, and
   * !flip is flip followed by nothing. When a command is renamed in that list, its old usage here
   * no longer passes the type check. Left out for a bot that has no commands to show.
   */
  commands?: readonly { usage: `!${(typeof BUILT_IN_BOT_COMMANDS)[number]}${string}`; description: string }[];
}

/**
 * The record type demands an entry for each key in OFFICIAL_BOTS, so a bot added there doesn't
 * pass the type check until it has its words here.
 */
export const CATALOGUE: Readonly<Record<OfficialBot, Entry>> = {
  welcomer: {
    name: "Welcomer",
    tagline: "Greets everyone who joins, in your own words.",
    description:
      "Says hello to everyone who joins, so that nobody has to write the first message into silence.",
    color: "#3f7d5a",
    icon: "👋",
    features: ["Up to 10 greetings", "Goodbyes", "Test first"],
    sample: "Welcome to the community, @noor! 👋",
  },
  helper: {
    name: "Helper",
    tagline: "Answers your own ! commands.",
    description: "Answers what people ask again and again, rolls dice, and tells who is away.",
    color: "#3b6ea8",
    icon: "💬",
    features: ["25 commands of your own", "Dice and coins", "Away notes"],
    sample: "Be kind, @noor!",
    commands: [
      { usage: "!help", description: "Lists all commands." },
      { usage: "!8ball will it rain?", description: "Answers any question." },
      { usage: "!roll 2d6", description: "Rolls dice." },
      { usage: "!flip", description: "Flips a coin." },
      { usage: "!choose tea, coffee", description: "Picks one of several things." },
      { usage: "!afk lunch", description: "Tells whoever mentions you that you're away." },
    ],
  },
  levels: {
    name: "Levels",
    tagline: "XP for taking part, roles for staying.",
    description: "Counts how much people take part, cheers when they go up a level, and gives them roles.",
    color: "#6b7a1e",
    icon: "🌱",
    features: ["Role rewards", "XP boost", "Leaderboard in the lobby"],
    sample: "🎉 @noor just reached level 5!",
    commands: [
      { usage: "!rank", description: "Shows your level, or that of somebody you mention." },
      { usage: "!top", description: "Shows who has taken part most." },
    ],
  },
  logger: {
    name: "Logger",
    tagline: "Writes down what changes, where only you can read it.",
    description:
      "Keeps a log of joins, bans, roles, channels and deleted messages in a channel of your choice.",
    color: "#5b6470",
    icon: "🗒️",
    features: ["Member events apart", "Channels left out", "Never quotes messages"],
    sample: "🗒️ Mira gave Noor a role · Gardeners",
  },
  starboard: {
    name: "Starboard",
    tagline: "Keeps the messages people loved.",
    description:
      "Shows messages that got enough stars in a channel of their own. Private channels stay private.",
    color: "#a8741a",
    icon: "⭐",
    features: ["Your own emoji", "Your own threshold", "Channels left out"],
    sample: "⭐ 7 · #general",
  },
  giveaways: {
    name: "Giveaways",
    tagline: "Draws winners fairly and on time.",
    description:
      "People who look after a channel start a giveaway in it. Everyone who reacts with 🎉 takes part.",
    color: "#a1456d",
    icon: "🎁",
    features: ["Up to 20 winners", "Up to 30 days", "Only for a role, if you like"],
    sample: "🎁 A bag of seeds",
    commands: [
      {
        usage: "!giveaway 2d 3 A bag of seeds",
        description: "Starts one: how long, how many winners, what.",
      },
      { usage: "!gend", description: "Ends the last one now." },
      { usage: "!greroll", description: "Draws new winners." },
    ],
  },
  wordy: {
    name: "Wordy",
    tagline: "One five-letter word a day for everyone.",
    description:
      "Everybody has six tries to find the word of the day, and nobody sees the guesses of others.",
    color: "#6d54a8",
    icon: "🔤",
    features: ["A new word at 00:00 UTC", "Streaks", "A recap each day"],
    sample: "🔤 Wordy #12 is here. Type /wordy to play.",
    commands: [{ usage: "!wordy", description: "Tells how to play." }],
  },
  alerts: {
    name: "Alerts",
    tagline: "Posts new videos of the channels you follow.",
    description: "Follows YouTube channels and tells your community when they have a new video.",
    color: "#a8433a",
    icon: "📺",
    features: ["25 channels", "Pings a role, if you like", "Your own words"],
    sample: "📺 The Potting Shed posted a new video: Repotting in winter",
  },
  tickets: {
    name: "Tickets",
    tagline: "Private help, one ticket at a time.",
    description:
      "Members open a private channel with your moderators, who close it when the matter is settled.",
    color: "#2f7a7d",
    icon: "🎫",
    features: ["Up to 10 panels", "Support roles", "Transcripts"],
    sample: "Hi @noor, thanks for reaching Support. Someone will be with you soon.",
  },
};

/** Why a bot can't be had from this service; null when it can. */
export function unavailableReason(
  { videoSite }: Pick<Service, "videoSite">,
  key: OfficialBot,
): string | null {
  // Just alerts leans on something that the server may lack. describeCatalogue takes null alone to
  // mean that a bot can be had, so a reason must be a text.
  return key === "alerts" && !videoSite ? "this server has no YouTube API key" : null;
}

export function describeCatalogue(service: Service) {
  return OFFICIAL_BOTS.map((key) => {
    const reason = unavailableReason(service, key);
    // Both fields come from the one reason, so they can't disagree. Without a video site, alerts
    // gets available false and the text, while the other eight bots get true and null.
    return { key, ...CATALOGUE[key], available: reason === null, unavailableReason: reason };
  });
}
