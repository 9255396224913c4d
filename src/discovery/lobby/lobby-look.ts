/** What each part of a front page's look can be. The stylesheet beside it says what that does. */
import type { CSSProperties } from "react";
import type { LobbyLook, LobbyView } from "../../../contract/communities/lobby-records";
import { isHexColor } from "../../application/ui/colors";
import { computeAccentStyle } from "../../community/look/accent";
import "./lobby-look.css";

export interface LookChoice<Value> {
  value: Value;
  label: string;
  hint?: string;
}
type Choices<Field extends keyof LobbyLook> = readonly LookChoice<LobbyLook[Field]>[];

export const LOBBY_LAYOUTS: Choices<"layout"> = [
  { value: "classic", label: "Classic", hint: "Two columns" },
  { value: "spotlight", label: "Spotlight", hint: "One centred column" },
  { value: "magazine", label: "Magazine", hint: "Big hero, big tiles" },
  { value: "compact", label: "Compact", hint: "Dense list" },
];
export const LOBBY_BACKGROUNDS: Choices<"background"> = [
  { value: "glow", label: "Glow" },
  { value: "mesh", label: "Mesh" },
  { value: "banner_blur", label: "Banner blur" },
  { value: "plain", label: "Plain" },
];
export const LOBBY_CARD_STYLES: Choices<"cards"> = [
  { value: "filled", label: "Filled" },
  { value: "glass", label: "Glass" },
  { value: "outline", label: "Outline" },
];
export const LOBBY_FONTS: Choices<"font"> = [
  { value: "default", label: "Default" },
  { value: "rounded", label: "Rounded" },
  { value: "serif", label: "Serif" },
  { value: "mono", label: "Mono" },
  { value: "display", label: "Display" },
];
export const LOBBY_BANNER_HEIGHTS: Choices<"bannerHeight"> = [
  { value: "tall", label: "Tall" },
  { value: "normal", label: "Normal" },
  { value: "short", label: "Short" },
];
export const LOBBY_TITLE_ALIGNMENTS: Choices<"title"> = [
  { value: "left", label: "Left" },
  { value: "centered", label: "Centred" },
];

export const LOBBY_TEMPLATES = [
  {
    key: "gaming",
    name: "Gaming",
    blurb: "Live rooms up top, leaderboards on the side.",
    colors: ["#8b5cf6", "#22d3ee", "#6d28d9", "#a78bfa"],
  },
  {
    key: "study",
    name: "Study",
    blurb: "Calm and easy to read, one column.",
    colors: ["#4f7cac", "#cbd5e1", "#94a3b8", "#e2e8f0"],
  },
  {
    key: "creators",
    name: "Creators",
    blurb: "A big banner, your feed and links first.",
    colors: ["#ec4899", "#f9a8d4", "#be185d", "#fbcfe8"],
  },
  {
    key: "hangout",
    name: "Hangout",
    blurb: "Warm colours, friendly and relaxed.",
    colors: ["#f59e0b", "#fdba74", "#ea580c", "#fde68a"],
  },
  {
    key: "minimal",
    name: "Minimal",
    blurb: "Just the essentials, nothing extra.",
    colors: ["#64748b", "#cbd5e1", "#94a3b8", "#e5e7eb"],
  },
] as const;

/** Without a colour of its own the page has the community's; null for the app's. */
function lobbyAccent({ community, settings }: LobbyView): string | null {
  const accent = settings.look.accent === "auto" ? community.accent : settings.look.accent;
  return isHexColor(accent) ? accent : null;
}

/** For the element that holds the page. */
export function lobbyLookProps(view: LobbyView, bannerUrl: string | null) {
  const { layout, background, cards, font, bannerHeight, title } = view.settings.look;
  const accent = lobbyAccent(view);
  const banner = bannerUrl ? { "--lobby-banner": `url("${bannerUrl}")` } : {};
  return {
    className: accent ? "lobby-look c-accent" : "lobby-look",
    style: { ...computeAccentStyle(accent), ...banner } as CSSProperties,
    "data-layout": layout,
    "data-background": background,
    "data-cards": cards,
    "data-font": font,
    "data-banner": bannerHeight,
    "data-title": title,
  };
}
