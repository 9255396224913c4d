/** What each page of the settings is about, and the words by which somebody may look for it. */
import type { SettingsPage } from "../../application/navigation/routes";
import type { LabelKey } from "../../i18n/catalog/keys";

interface SearchEntry {
  /** Whom or what a change on the page concerns. */
  scope: string;
  description: string;
  /** Single words. */
  keywords: string;
  /** Lines of the page, found by their own words in the user's language. */
  lines?: readonly LabelKey[];
}

const THIS_BROWSER = "This browser";
const YOUR_ACCOUNT = "Your account";
const PLATFORM = "Platform administration";

/** The desktop app's own settings are found among the others. */
export type ListedSettings = SettingsPage | "desktop";

export const SETTINGS_SEARCH_INDEX: Readonly<Partial<Record<ListedSettings, SearchEntry>>> = {
  account: {
    scope: YOUR_ACCOUNT,
    description: "Email, password and account recovery",
    keywords:
      "login sign in delete recovery codes google apple discord connected accounts authentication two-step authenticator passkeys key backup standing bug hunting reports data download export",
  },
  profile: {
    scope: "Your global profile",
    description: "Avatar, banner, name style, decoration and bio",
    keywords:
      "photo picture pronouns badge tag identity color colour font animation look animated frames display username birthday preview communities collection",
  },
  security: {
    scope: YOUR_ACCOUNT,
    description: "Privacy, encryption and account protection",
    keywords:
      "keys recovery safety block passkey messages requests groups chats friends suggest profile photo birthday phone number username online last seen people blocked authorised apps leave communities device data",
  },
  devices: {
    scope: YOUR_ACCOUNT,
    description: "Manage signed-in devices and link a browser",
    keywords: "sessions phone approve sign out",
  },
  appearance: {
    scope: THIS_BROWSER,
    description: "Themes, colors, text size and message layout",
    keywords:
      "colour color font dark light contrast background language emoji animation bubbles photo gestures reaction density spacing motion accessibility reduce higher comfort compact tint gradient custom rail community line messages",
    lines: [
      "ap_theme",
      "ap_colour",
      "ap_text_size",
      "ap_layout",
      "ap_time",
      "ap_previews",
      "lang_label",
      "ap_enter",
      "ap_animoji",
      "ap_autophoto",
      "ap_quality",
      "ap_media",
      "ap_youtube",
      "ap_links",
      "ap_swipe",
      "ap_doubletap",
    ],
  },
  calls: {
    scope: THIS_BROWSER,
    description: "Microphone, speakers and voice controls",
    keywords:
      "audio sound video input output noise echo push to talk screen share camera headphones volume muted gain suppression cancellation test check mode key processing activity automatic joining calls sharing",
  },
  notifications: {
    scope: THIS_BROWSER,
    description: "Desktop alerts, sounds, read receipts and typing",
    keywords:
      "mute chime volume privacy unread mentions groups ringtone pause rules background test closed overview conversations",
    lines: [
      "nt_desktop",
      "nt_text",
      "nt_groups",
      "nt_sound",
      "nt_ring",
      "nt_in_app",
      "nt_receipts",
      "nt_typing",
    ],
  },
  shortcuts: {
    scope: THIS_BROWSER,
    description: "Keyboard shortcuts and key bindings",
    keywords:
      "hotkeys keyboard navigation quick switcher previous next unread mark read mute deafen send reply menu",
  },
  leaderboards: {
    scope: "Vantro community",
    description: "Rankings, levels and community milestones",
    keywords: "leaderboard podium rank trophy messages voice embers invites top",
  },
  points: {
    scope: YOUR_ACCOUNT,
    description: "Embers, achievements and account levels",
    keywords: "xp rewards progress points quests badges milestones daily earn",
  },
  advanced: {
    scope: THIS_BROWSER,
    description: "Builder mode and trusted sites",
    keywords: "developer copy id links privacy",
  },
  developer: {
    scope: YOUR_ACCOUNT,
    description: "Bots and Log in with Vantro apps",
    keywords: "oauth token application client api",
  },
  creators: {
    scope: YOUR_ACCOUNT,
    description: "Creator programme and submissions",
    keywords: "art decoration publish verify channel youtube twitch",
  },
  health: {
    scope: PLATFORM,
    description: "Service health and diagnostics",
    keywords: "server status errors",
  },
  usage: { scope: PLATFORM, description: "Community usage and limits", keywords: "admin quota" },
  desktop: {
    scope: "This computer",
    description: "Performance, updates and what runs in the background",
    keywords: "economy hardware acceleration memory cache tray start version beta permissions device",
  },
};

/** "É" is found by "e", whoever wrote it. */
export function normalizeSearchText(text: string): string {
  return text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase();
}

/** The words of a search, each of which has to be found. */
export function searchWords(query: string): string[] {
  return normalizeSearchText(query).split(/\s+/).filter(Boolean);
}

/** `label` is what the list says of the page. */
export function matchesSettingsSearch(key: ListedSettings, label: string, query: string): boolean {
  const { scope = "", description = "", keywords = "" } = SETTINGS_SEARCH_INDEX[key] ?? {};
  const searched = normalizeSearchText([label, scope, description, keywords].join(" "));
  return searchWords(query).every((word) => searched.includes(word));
}
