/** A community's front page: what its owners have set, and what its visitors see. */
import * as v from "valibot";
import { integer, lenient, lowerCaseColour, orNull, record, shownName, shownWords } from "../reading/record";

/**
 * The section types and the reading of sections both follow from this list: a key that isn't in it
 * is dropped when settings are read, so a new section has to be added here before it can appear.
 */
export const LOBBY_SECTION_KEYS = [
  "about",
  "main_channels",
  "live_now",
  "giveaways",
  "feed",
  "faq",
  "leaderboard",
  "pick_roles",
  "rules",
  "who_runs_it",
  "links",
] as const;
export type LobbySectionKey = (typeof LOBBY_SECTION_KEYS)[number];

/**
 * Settings keep only the boards named here; others are filtered out without failing the settings.
 */
export const LOBBY_LEADERBOARDS = ["levels", "messages_week", "invites"] as const;
export type LobbyLeaderboard = (typeof LOBBY_LEADERBOARDS)[number];

/**
 * For this and the five lists below, LobbyLook names the fallback itself, and it needn't be the
 * first entry: for the banner's height it is "normal", the second. Whoever removes a value has to
 * check that it isn't a fallback.
 */
export const LOBBY_LAYOUTS = ["classic", "spotlight", "magazine", "compact"] as const;
export const LOBBY_BACKGROUNDS = ["glow", "mesh", "banner_blur", "plain"] as const;
export const LOBBY_CARD_STYLES = ["filled", "glass", "outline"] as const;
export const LOBBY_FONTS = ["default", "rounded", "serif", "mono", "display"] as const;
export const LOBBY_BANNER_HEIGHTS = ["tall", "normal", "short"] as const;
export const LOBBY_TITLE_ALIGNMENTS = ["left", "centered"] as const;

/**
 * As a type guard it lets filter turn a list of strings into a list of LobbyLeaderboard without a
 * cast.
 */
function isLeaderboard(name: string): name is LobbyLeaderboard {
  return LOBBY_LEADERBOARDS.some((known) => known === name);
}

/** What the editor allows; reading takes more. Texts are counted in characters, lists in entries. */
export const LOBBY_LIMITS = {
  tagline: 120,
  buttons: 4,
  buttonLabel: 40,
  url: 500,
  about: 2000,
  mainChannels: 6,
  faq: 10,
  question: 200,
  answer: 1000,
} as const;

const count = v.pipe(integer, v.minValue(0));
const textOrNull = orNull(v.string());
const numberOrNull = orNull(v.number());
/**
 * Only an absent list becomes empty. A null, or a single entry that can't be read, fails the list
 * and with it whatever holds it. No maximum is checked, in keeping with LOBBY_LIMITS being for the
 * editor alone.
 */
const listOf = <Item extends v.GenericSchema>(item: Item) => v.optional(v.array(item), []);

/**
 * Each field falls back by itself: an unknown layout becomes "classic" while a valid font beside
 * it stays. LobbySettings gives the look as a whole no such fallback.
 */
export const LobbyLook = record({
  layout: lenient(v.picklist(LOBBY_LAYOUTS), "classic"),
  /** "auto" is the community's own colour. */
  accent: lenient(v.union([v.literal("auto"), lowerCaseColour]), "auto"),
  background: lenient(v.picklist(LOBBY_BACKGROUNDS), "glow"),
  cards: lenient(v.picklist(LOBBY_CARD_STYLES), "filled"),
  font: lenient(v.picklist(LOBBY_FONTS), "default"),
  bannerHeight: lenient(v.picklist(LOBBY_BANNER_HEIGHTS), "normal"),
  title: lenient(v.picklist(LOBBY_TITLE_ALIGNMENTS), "left"),
});
export type LobbyLook = v.InferOutput<typeof LobbyLook>;

/**
 * What is left after reading: the key is no longer any string but one of LOBBY_SECTION_KEYS.
 */
export interface LobbySection {
  key: LobbySectionKey;
  shown: boolean;
  column: "main" | "side";
}

/** In the service's order; of sections that come twice, the first one counts. */
const sections = v.pipe(
  v.array(
    record({
      key: v.string(),
      shown: v.boolean(),
      column: lenient<LobbySection["column"]>(v.picklist(["main", "side"]), "main"),
    }),
  ),
  v.transform((sent) => {
    // A Map hands its values back in the order in which their keys were first set, which keeps the
    // service's order. Sent as "faq", "about", "faq" and "news", the sections come out as the
    // first "faq" and then "about".
    const known = new Map<LobbySectionKey, LobbySection>();
    for (const section of sent) {
      // find returns the entry of the list, not the string that was sent, and so gives the key its
      // narrow type; for an unknown key it is undefined.
      const key = LOBBY_SECTION_KEYS.find((name) => name === section.key);
      // Without the has check, a later duplicate would replace the earlier section's values while
      // keeping its place.
      if (key && !known.has(key)) known.set(key, { ...section, key });
    }
    return [...known.values()];
  }),
);

/**
 * A button may have a url, a channelId, both or neither as far as reading goes, so whoever draws
 * one must handle null in each.
 */
export const LobbySettings = record({
  enabled: v.boolean(),
  tagline: textOrNull,
  buttons: listOf(record({ label: shownName, url: textOrNull, channelId: textOrNull })),
  about: textOrNull,
  mainChannelIds: listOf(v.string()),
  faq: listOf(record({ id: v.string(), question: v.string(), answer: shownWords })),
  showWhoRunsIt: v.optional(v.boolean(), true),
  look: LobbyLook,
  sections,
  leaderboards: v.pipe(
    listOf(v.string()),
    v.transform((boards) => boards.filter(isLeaderboard)),
  ),
});
export type LobbySettings = v.InferOutput<typeof LobbySettings>;

export const LobbyFeedInfo = record({ createdAt: v.number(), lastPostAt: numberOrNull });
export type LobbyFeedInfo = v.InferOutput<typeof LobbyFeedInfo>;

/** What the editor works on. */
export const LobbySettingsDocument = record({
  settings: LobbySettings,
  /** An edit names the revision that it is based on. */
  rev: count,
  updatedAt: numberOrNull,
  canEdit: v.boolean(),
  feed: orNull(LobbyFeedInfo),
});
export type LobbySettingsDocument = v.InferOutput<typeof LobbySettingsDocument>;

export const LobbyPerson = record({
  id: v.string(),
  username: shownName,
  displayName: shownName,
  avatarColor: v.optional(v.number(), 0),
  photoRev: numberOrNull,
});
export type LobbyPerson = v.InferOutput<typeof LobbyPerson>;

/**
 * The options must be sent, though the list may be empty, while an option without roles gets an
 * empty list.
 */
const RolePrompt = record({
  id: v.string(),
  title: shownName,
  /** Only one of the options can be chosen. */
  single: v.optional(v.boolean(), false),
  options: v.array(
    record({
      id: v.string(),
      title: shownName,
      emoji: textOrNull,
      roles: listOf(record({ id: v.string(), name: shownName, color: textOrNull })),
    }),
  ),
});

/** The page as this user sees it. */
export const LobbyView = record({
  community: record({
    id: v.string(),
    name: shownName,
    photoRev: numberOrNull,
    bannerRev: numberOrNull,
    accent: textOrNull,
    memberCount: count,
    onlineCount: v.optional(count, 0),
  }),
  settings: LobbySettings,
  rev: count,
  canEdit: v.boolean(),
  seen: v.boolean(),
  seenAt: numberOrNull,
  mainChannels: listOf(
    record({
      id: v.string(),
      name: textOrNull,
      kind: textOrNull,
      closed: v.optional(v.boolean(), false),
      voice: v.optional(v.boolean(), false),
      format: lenient<"text" | "forum">(v.picklist(["text", "forum"]), "text"),
      lastActiveAt: numberOrNull,
    }),
  ),
  /** The owners have chosen the main channels; otherwise they are the busiest. */
  mainChannelsPicked: v.optional(v.boolean(), false),
  whoRunsIt: listOf(
    record({
      user: LobbyPerson,
      badge: lenient<"owner" | "admin" | "mod">(v.picklist(["owner", "admin", "mod"]), "mod"),
    }),
  ),
  liveNow: listOf(
    record({
      channelId: v.string(),
      name: textOrNull,
      callId: v.string(),
      startedAt: v.number(),
      participantCount: count,
      participants: listOf(LobbyPerson),
    }),
  ),
  rules: orNull(record({ channelId: v.string() })),
  links: listOf(record({ label: shownName, url: v.string() })),
  pickRoles: v.optional(record({ prompts: listOf(RolePrompt), answered: listOf(v.string()) }), {}),
  leaderboards: listOf(
    record({
      board: v.string(),
      entries: listOf(record({ rank: v.pipe(integer, v.minValue(1)), user: LobbyPerson, count })),
    }),
  ),
  giveaways: listOf(record({ id: v.string(), title: shownName, endsAt: v.number(), entrants: count })),
  /** What outside apps have posted. */
  feed: listOf(
    record({
      id: v.string(),
      title: textOrNull,
      text: textOrNull,
      url: textOrNull,
      image: textOrNull,
      postedAt: v.number(),
    }),
  ),
});
/**
 * The default of pickRoles is itself read through its record, so an absent one arrives as empty
 * prompts and answered lists, not as a bare object. The board of a leaderboard is any string here,
 * unlike in the settings, so code that shows boards must expect names it doesn't know.
 */
export type LobbyView = v.InferOutput<typeof LobbyView>;
