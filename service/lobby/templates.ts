/** Ready-made looks, each with the order of cards that goes with it. Words, channels and buttons stay the community's. */
import type { LobbyLook, LobbySectionKey, LobbySettings } from "../../contract/communities/lobby-records";

export interface LobbyTemplate {
  look: LobbyLook;
  main: readonly LobbySectionKey[];
  side: readonly LobbySectionKey[];
}

export const LOBBY_TEMPLATES = {
  gaming: {
    look: {
      layout: "classic",
      accent: "#8b5cf6",
      background: "mesh",
      cards: "glass",
      font: "display",
      bannerHeight: "normal",
      title: "left",
    },
    main: ["live_now", "main_channels", "giveaways", "feed", "about", "faq"],
    side: ["leaderboard", "pick_roles", "who_runs_it", "rules", "links"],
  },
  study: {
    look: {
      layout: "spotlight",
      accent: "#4f7cac",
      background: "plain",
      cards: "filled",
      font: "serif",
      bannerHeight: "short",
      title: "left",
    },
    main: ["about", "main_channels", "rules", "faq", "links", "live_now", "pick_roles", "feed"],
    side: ["who_runs_it", "leaderboard", "giveaways"],
  },
  creators: {
    look: {
      layout: "magazine",
      accent: "#ec4899",
      background: "banner_blur",
      cards: "filled",
      font: "default",
      bannerHeight: "tall",
      title: "centered",
    },
    main: ["feed", "links", "live_now", "about", "main_channels", "giveaways", "faq"],
    side: ["who_runs_it", "pick_roles", "rules", "leaderboard"],
  },
  hangout: {
    look: {
      layout: "classic",
      accent: "#f59e0b",
      background: "glow",
      cards: "filled",
      font: "rounded",
      bannerHeight: "normal",
      title: "centered",
    },
    main: ["about", "live_now", "main_channels", "feed", "faq", "giveaways"],
    side: ["who_runs_it", "pick_roles", "leaderboard", "links", "rules"],
  },
  minimal: {
    look: {
      layout: "compact",
      accent: "#64748b",
      background: "plain",
      cards: "outline",
      font: "default",
      bannerHeight: "short",
      title: "left",
    },
    main: ["main_channels", "about", "rules", "links", "faq", "live_now", "feed", "giveaways"],
    side: ["who_runs_it", "pick_roles", "leaderboard"],
  },
} as const satisfies Record<string, LobbyTemplate>;

/** What was hidden stays hidden. */
export function withTemplate(settings: LobbySettings, { look, main, side }: LobbyTemplate): LobbySettings {
  const columns = [
    ["main", main],
    ["side", side],
  ] as const;
  const sections = columns.flatMap(([column, keys]) =>
    keys.map((key) => ({
      key,
      shown: settings.sections.find((section) => section.key === key)?.shown ?? true,
      column,
    })),
  );
  return { ...settings, look, sections };
}
