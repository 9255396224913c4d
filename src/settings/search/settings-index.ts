/** What each page of the settings is about, and the words by which somebody may look for it. */
import type { SettingsPage } from "../../application/navigation/routes";
import type { PageLabel } from "../settings-pages";

/** The desktop app's own settings are found among the others. */
export type ListedSettings = SettingsPage | "desktop";

interface SearchEntry {
  /** Whom or what a change on the page concerns. */
  scope: string;
  description: string;
  /** Single words. */
  keywords: string;
  /** Where on the page a search leads. */
  lines?: readonly SearchedLine[];
}

/** A line by its title, with other words for what people want of it. */
type SearchedLine = readonly [title: PageLabel, words?: string];

const THIS_COMPUTER = "This computer";
const YOUR_ACCOUNT = "Your account";
const PLATFORM = "Platform administration";

const english = (text: string) => ({ english: text });

export const SETTINGS_SEARCH_INDEX: Readonly<Partial<Record<ListedSettings, SearchEntry>>> = {
  account: {
    scope: YOUR_ACCOUNT,
    description: "Email, password and account recovery",
    keywords: "login sign in delete recovery codes google apple discord connected accounts",
    lines: [
      [english("Display name"), "nickname"],
      [english("Username"), "handle"],
      [english("Email"), "address mail"],
      [english("Password"), "new forgot"],
      [english("Connected Accounts"), "link unlink"],
      [english("Two-step sign-in"), "2fa mfa two-factor authentication authenticator code"],
      [english("Passkeys"), "fingerprint"],
      [english("Key backup")],
      [english("Recovery codes")],
      [english("Account standing"), "warnings suspended banned"],
      [english("Bug hunting"), "report problem broken"],
      [english("Creator verification")],
      [english("Download your data"), "export copy"],
      [english("Where you're signed in"), "sessions"],
      [english("Log out of all devices"), "sign everywhere"],
      [english("Delete account"), "remove close erase"],
    ],
  },
  profile: {
    scope: "Your global profile",
    description: "Avatar, banner, name style, decoration and bio",
    keywords: "photo picture pronouns badge tag identity color colour font animation",
    lines: [
      [english("Profile picture"), "avatar photo image"],
      [english("Animated avatar"), "gif"],
      [english("Banner"), "header"],
      [english("Community tag")],
      [english("Avatar decoration"), "frames collection"],
      [english("Display name"), "nickname"],
      [english("Name style")],
      [english("Username"), "handle"],
      [english("Pronouns")],
      [english("About me"), "describe"],
      [english("Birthday"), "age"],
      [english("Community profile"), "communities"],
      [english("Connections"), "steam anilist last.fm trakt music games"],
    ],
  },
  security: {
    scope: YOUR_ACCOUNT,
    description: "Privacy, encryption and account protection",
    keywords: "keys recovery safety block passkey",
    lines: [
      [english("This computer's device key"), "verify"],
      [english("Who can message you directly"), "write me contact strangers"],
      [english("Who can send you requests"), "friends"],
      [english("Who can add you to group chats")],
      [english("Suggest me to people who share communities with me")],
      [english("Leave several communities at once")],
      [english("Who can see your profile"), "sees hide"],
      [english("Profile photo"), "who sees hide picture"],
      [english("Birthday"), "who sees hide age"],
      [english("Phone number"), "who sees hide"],
      [english("Online and last seen"), "who sees hide invisible offline status"],
      [english("Find me by username"), "search"],
      [english("Blocked people"), "unblock someone"],
      [english("Authorised apps"), "revoke"],
      [english("Where your data lives"), "stored"],
      [english("Sign out of this computer"), "log"],
    ],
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
      "colour color font dark light contrast background language emoji animation bubbles photo gestures reaction density spacing motion accessibility",
    lines: [
      ["ap_theme", "dark light black mode night bright"],
      ["ap_colour", "color palette"],
      ["ap_text_size", "font bigger larger smaller letters writing zoom"],
      ["ap_layout", "bubbles stream"],
      ["ap_time", "clock hour"],
      ["ap_previews", "list"],
      ["lang_label", "english translation"],
      [english("Colour themes"), "tint gradient background custom"],
      [english("Show community themes"), "own colours"],
      [english("Message bubbles on the rail")],
      [english("Message density"), "compact comfortable space"],
      [english("Line spacing")],
      [english("Reduce motion"), "less animation moving effects"],
      [english("Higher contrast"), "readable borders"],
      ["ap_enter", "key"],
      ["ap_animoji", "stickers gif"],
      ["ap_autophoto", "download images"],
      ["ap_quality", "upload compress images"],
      ["ap_media", "spotify"],
      ["ap_youtube"],
      ["ap_links", "safe"],
      ["ap_swipe"],
      ["ap_doubletap", "reaction click"],
    ],
  },
  calls: {
    scope: THIS_COMPUTER,
    description: "Microphone, speakers and voice controls",
    keywords: "audio sound video input output noise echo push to talk screen share",
    lines: [
      [english("Check microphone and camera"), "test try work see hear heard"],
      [english("Microphone"), "headset"],
      [english("Speakers"), "headphones headset"],
      [english("Output volume"), "louder quieter loud hear"],
      [english("Push to talk"), "hold key"],
      [english("Noise suppression"), "background fans"],
      [english("Echo cancellation")],
      [english("Automatic gain"), "even"],
      [english("Join muted"), "joining mute"],
      [english("Screen sharing"), "quality"],
    ],
  },
  notifications: {
    scope: THIS_COMPUTER,
    description: "Desktop alerts, sounds, read receipts and typing",
    keywords: "mute chime volume privacy unread mentions groups ringtone",
    lines: [
      ["nt_desktop", "popups notify"],
      ["nt_text", "hide preview content"],
      ["nt_groups", "mute"],
      ["nt_sound", "silent quiet beep"],
      ["nt_ring", "calls phone"],
      ["nt_in_app", "chime"],
      ["nt_volume", "louder quieter loud"],
      ["nt_test_sound"],
      [english("When Vantro is closed"), "background push"],
      [english("Notification overview"), "pause quiet snooze disturb hour mute conversations rules"],
      ["nt_receipts", "seen hide"],
      ["nt_typing", "writing hide"],
    ],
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
    lines: [[english("Builder mode"), "copy id"], [english("Trusted sites")]],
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
