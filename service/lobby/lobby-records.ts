/** The front pages of communities as the service keeps them, and who has seen them. */
import type { LobbySectionKey, LobbySettings } from "../../contract/communities/lobby-records";
import { removeLater } from "../leftovers";
import type { Standing } from "../rights/standing";
import type { Service } from "../service";

export interface LobbyRecord {
  /** The community's. */
  id: string;
  settings: LobbySettings;
  /** An edit names the revision that it began with. */
  rev: number;
  updatedAt: number | null;
}

/** Where outside programs post to. */
export interface FeedRecord {
  /** The digest of the address's last part: nobody can read it again. */
  id: string;
  orgId: string;
  /** Who was given the address. It ends with their right to have it. */
  givenTo: string;
  createdAt: number;
  lastPostAt: number | null;
}

export interface FeedPostRecord {
  id: number;
  orgId: string;
  title: string | null;
  text: string | null;
  url: string | null;
  image: string | null;
  postedAt: number;
}

interface SeenRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
  seenAt: number;
}

export function lobbyTables({ store }: Pick<Service, "store">) {
  const posts = store.largeTable<FeedPostRecord>("lobby_posts");
  const seen = store.largeTable<SeenRecord>("lobbies_seen");
  return {
    lobbies: store.table<LobbyRecord>("lobbies"),
    feeds: store.table<FeedRecord>("lobby-feeds"),
    posts,
    postsOf: posts.index("orgId"),
    seen,
    seenIn: seen.index("orgId"),
    seenBy: seen.index("userId"),
  };
}

const MAIN: readonly LobbySectionKey[] = ["live_now", "main_channels", "about", "feed", "faq", "giveaways"];
const SIDE: readonly LobbySectionKey[] = ["who_runs_it", "leaderboard", "pick_roles", "rules", "links"];

/** Nobody is led to a page that nobody has filled in yet. */
const FIRST_SETTINGS: LobbySettings = {
  enabled: false,
  tagline: null,
  buttons: [],
  about: null,
  mainChannelIds: [],
  faq: [],
  showWhoRunsIt: true,
  look: {
    layout: "classic",
    accent: "auto",
    background: "glow",
    cards: "filled",
    font: "default",
    bannerHeight: "normal",
    title: "left",
  },
  sections: [
    ...MAIN.map((key) => ({ key, shown: true, column: "main" as const })),
    ...SIDE.map((key) => ({ key, shown: true, column: "side" as const })),
  ],
  leaderboards: ["levels", "messages_week", "invites"],
};

export function lobbyOf(service: Service, orgId: string): LobbyRecord {
  const first = { id: orgId, settings: FIRST_SETTINGS, rev: 0, updatedAt: null };
  return lobbyTables(service).lobbies.get(orgId) ?? first;
}

export function seenAt(service: Service, orgId: string, userId: string): number | null {
  return lobbyTables(service).seen.get(`${orgId}:${userId}`)?.seenAt ?? null;
}

/** What a member's list of communities says of it. */
export function describeLobbyState(service: Service, { org, userId }: Pick<Standing, "org" | "userId">) {
  const { enabled } = lobbyOf(service, org.id).settings;
  return { enabled, seen: seenAt(service, org.id, userId) !== null };
}

export function forgetLobby(service: Service, orgId: string): void {
  const { lobbies, feeds, postsOf, seenIn } = lobbyTables(service);
  lobbies.remove(orgId);
  feeds.removeWhere((feed) => feed.orgId === orgId);
  postsOf.removeAll({ orgId });
  removeLater(service, seenIn, { orgId });
}
