/** What each page of the settings is about, and the words by which somebody may look for it. */
import type { SettingsPage } from "../../application/navigation/routes";

/** The desktop app's own settings are found among the others. */
export type ListedSettings = SettingsPage | "desktop";

interface SearchEntry {
  /** Whom or what a change on the page concerns. */
  scope: string;
  description: string;
  /** Single words. */
  keywords: string;
}

const THIS_COMPUTER = "This computer";
const YOUR_ACCOUNT = "Your account";
const PLATFORM = "Platform administration";

export const SETTINGS_SEARCH_INDEX: Readonly<Partial<Record<ListedSettings, SearchEntry>>> = {
  account: {
    scope: YOUR_ACCOUNT,
    description: "Email, password and account recovery",
    keywords:
      "login sign in delete recovery codes google apple discord connected accounts username two-step two factor 2fa authenticator change forgot passkeys backup standing warnings bug report creator verification download export data sessions",
  },
  profile: {
    scope: "Your global profile",
    description: "Avatar, banner, name style, decoration and bio",
    keywords:
      "photo picture pronouns badge tag identity color colour font animation display username change status frames birthday about connections steam music",
  },
  security: {
    scope: YOUR_ACCOUNT,
    description: "Privacy, encryption and account protection",
    keywords:
      "keys recovery safety block passkey who can message requests friends groups see hide birthday phone number online offline invisible last seen blocked unblock people stop authorised apps data",
  },
  devices: {
    scope: YOUR_ACCOUNT,
    description: "See and remove signed-in devices",
    keywords: "sessions phone approve sign out new computer tablet lost stolen remove log logout",
  },
  appearance: {
    scope: THIS_COMPUTER,
    description: "Themes, colors, text size and message layout",
    keywords:
      "colour color font dark light mode change zoom contrast background language emoji animation bubbles photo gestures reaction density spacing motion accessibility palette tint bigger smaller letters clock upload quality stickers youtube",
  },
  calls: {
    scope: THIS_COMPUTER,
    description: "Microphone, speakers and voice controls",
    keywords:
      "audio sound video input output noise echo push to talk screen share camera headphones headset volume louder gain muted test check",
  },
  notifications: {
    scope: THIS_COMPUTER,
    description: "Desktop alerts, sounds, read receipts and typing",
    keywords:
      "mute chime volume privacy unread mentions groups ringtone popups preview pause snooze turn off do not disturb quiet louder",
  },
  shortcuts: {
    scope: THIS_COMPUTER,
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
    scope: THIS_COMPUTER,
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
    keywords:
      "economy hardware acceleration slow faster memory cache tray start autostart version beta permissions device",
  },
};
