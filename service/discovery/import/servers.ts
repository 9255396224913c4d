/** The Discord servers that the stand-in knows. Whoever connects one is the same person there in each of them. */
import { drawPng } from "../../png";

/**
 * Both the plan and the makers read this shape. The plan turns its entries into items, and a maker
 * finds an entry again by its id.
 */
export interface OtherServer {
  id: string;
  name: string;
  description: string | null;
  /**
   * With null, the plan has no item for the icon at all.
   */
  icon: Buffer | null;
  /** Whether the person owns it, or has Manage Server there. */
  isManaged: boolean;
  roles: readonly OtherRole[];
  categories: readonly OtherCategory[];
  emojis: readonly OtherEmoji[];
}

export interface OtherRole {
  id: string;
  name: string;
  color: string | null;
  /** By the names that they have there. */
  permissions: readonly string[];
  /** Such roles come and go with their bot. */
  isOfBot?: true;
}

export interface OtherCategory {
  id: string;
  /** Null for the channels above all categories. */
  name: string | null;
  /**
   * A channel doesn't name its category; it belongs to the entry that holds it.
   */
  channels: readonly OtherChannel[];
}

export interface OtherChannel {
  /**
   * Has to be unique across all categories of the server, because a channel is searched for by id
   * alone and the first match is taken.
   */
  id: string;
  name: string;
  type: "text" | "announcement" | "voice" | "forum";
  topic?: string;
  isPrivate?: true;
}

export interface OtherEmoji {
  id: string;
  name: string;
  /** Null when it has been lost there. */
  picture: Buffer | null;
}

/**
 * Draws a filled circle on a square of 96 pixels each way, darker towards the bottom and
 * transparent outside.
 */
function disc(red: number, green: number, blue: number): Buffer {
  const side = 96;
  return drawPng(side, (x, y) => {
    const distance = Math.hypot(x - side / 2, y - side / 2);
    // Falls from 1 at the top to about 0.65 at the bottom. Halfway down, at y = 48, it is 0.825,
    // so a red of 214 becomes 177.
    const light = 1 - (y / side) * 0.35;
    // The opacity: full up to 47 pixels from the centre, none from 48 on, and in part between,
    // which smooths the rim. In the corner the distance is about 67.9, and the negative difference
    // is held at 0.
    const edge = Math.min(1, Math.max(0, side / 2 - distance));
    // Mapping turns the four values into an array of unknown length, and the cast gets that past
    // the type expected of a pixel.
    return [red * light, green * light, blue * light, edge * 255].map(Math.round) as never;
  });
}

/**
 * Ids are put together from type and name, as in "text-glazes", so a server can't have the same
 * name twice within one type.
 */
const plain = (type: OtherChannel["type"], ...names: string[]): OtherChannel[] =>
  names.map((name) => ({ id: `${type}-${name}`, name, type }));

/**
 * Brings together the cases that the import treats specially: an administrator's role, a bot's
 * role, a channel without a category, a private channel, and an emoji whose name changes to lower
 * case.
 */
const POTTERS: OtherServer = {
  id: "420000000000000001",
  name: "Pixel Potters",
  description: "Clay by day, pixels by night.",
  icon: disc(214, 110, 72),
  isManaged: true,
  roles: [
    { id: "1", name: "Kiln keeper", color: "#d66e48", permissions: ["ADMINISTRATOR"] },
    {
      id: "2",
      name: "Moderator",
      color: "#4c9562",
      permissions: ["KICK_MEMBERS", "MANAGE_MESSAGES", "MODERATE_MEMBERS", "VIEW_AUDIT_LOG"],
    },
    { id: "3", name: "Regular", color: null, permissions: ["MENTION_EVERYONE"] },
    { id: "4", name: "Musicbox", color: null, permissions: ["CONNECT", "SPEAK"], isOfBot: true },
  ],
  categories: [
    { id: "1", name: null, channels: plain("text", "start-here") },
    {
      id: "2",
      name: "Studio",
      channels: [
        { id: "5", name: "news", type: "announcement", topic: "What comes out of the kiln" },
        ...plain("text", "wheel-talk", "glazes"),
        ...plain("forum", "works-in-progress"),
      ],
    },
    {
      id: "3",
      name: "Back room",
      channels: [
        { id: "6", name: "keepers", type: "text", isPrivate: true },
        ...plain("voice", "Night shift"),
      ],
    },
  ],
  emojis: [
    { id: "1", name: "pot", picture: disc(214, 110, 72) },
    { id: "2", name: "Glaze", picture: disc(66, 133, 182) },
  ],
};

/**
 * Makes for a long import: 8 roles, 4 categories with 10 channels each and 2 emojis, 54 items in
 * all. Channel names run from room-10 to room-49 without repeats. The emoji without a picture can
 * be planned, but its maker throws, so one failure among many can be seen.
 */
const OWLS: OtherServer = {
  id: "420000000000000002",
  name: "Night Owls",
  description: null,
  icon: null,
  isManaged: true,
  roles: Array.from({ length: 8 }, (_, number) => ({
    id: String(number),
    name: `Watch ${number + 1}`,
    color: "#6676c2",
    permissions: [],
  })),
  categories: Array.from({ length: 4 }, (_, number) => ({
    id: String(number),
    name: `Floor ${number + 1}`,
    channels: plain("text", ...Array.from({ length: 10 }, (_, room) => `room-${number + 1}${room}`)),
  })),
  emojis: [
    { id: "1", name: "owl", picture: disc(138, 102, 188) },
    { id: "2", name: "lost_feather", picture: null },
  ],
};

/**
 * Shares the lists of OWLS and differs in id, name and isManaged, so it shows a server that the
 * person is only a member of.
 */
const BAKERS: OtherServer = {
  ...OWLS,
  id: "420000000000000003",
  name: "Somebody Else's Bakery",
  isManaged: false,
};

/**
 * A Map keeps the order of the array, and the authorization page relies on it: the first server is
 * the one chosen beforehand.
 */
export const OTHER_SERVERS: ReadonlyMap<string, OtherServer> = new Map(
  [POTTERS, OWLS, BAKERS].map((server) => [server.id, server]),
);
