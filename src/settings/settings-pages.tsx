/** The pages of the user's settings, in the order in which they are listed. A page exists as soon as it has its row. */
import {
  Activity,
  Bell,
  ChartColumn,
  CircleUserRound,
  Clapperboard,
  Code,
  Flame,
  Headphones,
  Keyboard,
  type LucideIcon,
  Palette,
  ShieldCheck,
  SlidersHorizontal,
  Smartphone,
  Trophy,
  UserRoundPen,
} from "lucide-react";
import type { ComponentType } from "react";
import type { SettingsPage } from "../application/navigation/routes";
import { lazyPiece } from "../application/ui/lazy-piece";
import type { LabelKey } from "../i18n/catalog/keys";
import type { Translate } from "../i18n/text";

/** What only the service's staff reads is in English alone. */
export type PageLabel = LabelKey | { english: string };

export function pageText(text: Translate, label: PageLabel): string {
  return typeof label === "string" ? text(label) : label.english;
}

const ADMINISTRATION = { english: "Administration" };

interface UserSettingsPage {
  key: SettingsPage;
  label: PageLabel;
  group: PageLabel;
  Icon: LucideIcon;
  Page: ComponentType<{ title: string }>;
  /** It has use for more room than lines of settings. */
  isWide?: true;
  /** It is listed where the service offers at least one of these. */
  needs?: readonly string[];
  /** It is listed for those alone who look after the service. */
  isForStaff?: true;
}

export const USER_SETTINGS_PAGES: readonly [UserSettingsPage, ...UserSettingsPage[]] = [
  {
    key: "account",
    label: "settings_account",
    group: "settings_user_group",
    Icon: CircleUserRound,
    Page: lazyPiece(() => import("./account/account-page")),
  },
  {
    key: "profile",
    label: "settings_profile",
    group: "settings_user_group",
    Icon: UserRoundPen,
    Page: lazyPiece(() => import("./profile/profile-page")),
  },
  {
    key: "security",
    label: "settings_security",
    group: "settings_user_group",
    Icon: ShieldCheck,
    Page: lazyPiece(() => import("./privacy/privacy-page")),
  },
  {
    key: "devices",
    label: "settings_devices",
    group: "settings_user_group",
    Icon: Smartphone,
    Page: lazyPiece(() => import("./account/devices-page")),
  },
  {
    key: "appearance",
    label: "settings_appearance",
    group: "settings_app_group",
    Icon: Palette,
    Page: lazyPiece(() => import("./appearance/appearance-page")),
  },
  {
    key: "calls",
    label: "settings_calls",
    group: "settings_app_group",
    Icon: Headphones,
    Page: lazyPiece(() => import("./voice/voice-audio-page")),
  },
  {
    key: "notifications",
    label: "settings_notifications",
    group: "settings_app_group",
    Icon: Bell,
    Page: lazyPiece(() => import("./notifications/notifications-page")),
  },
  {
    key: "shortcuts",
    label: "settings_shortcuts",
    group: "settings_app_group",
    Icon: Keyboard,
    Page: lazyPiece(() => import("./shortcuts-page")),
  },
  {
    key: "leaderboards",
    label: "settings_leaderboards",
    group: "settings_app_group",
    Icon: Trophy,
    Page: lazyPiece(() => import("./points/leaderboards-page")),
    isWide: true,
  },
  {
    key: "points",
    label: "settings_points",
    group: "settings_app_group",
    Icon: Flame,
    Page: lazyPiece(() => import("./points/embers-page")),
    needs: ["points"],
  },
  {
    key: "advanced",
    label: "settings_advanced",
    group: "settings_app_group",
    Icon: SlidersHorizontal,
    Page: lazyPiece(() => import("./advanced/advanced-page")),
  },
  {
    key: "developer",
    label: "settings_developer",
    group: "settings_app_group",
    Icon: Code,
    Page: lazyPiece(() => import("../bots/developer/developer-page")),
    needs: ["bots", "oauth-apps"],
  },
  {
    key: "creators",
    label: "settings_creators",
    group: "settings_app_group",
    Icon: Clapperboard,
    Page: lazyPiece(() => import("./creators/creators-page")),
    needs: ["creator-program"],
  },
  {
    key: "health",
    label: { english: "Service health" },
    group: ADMINISTRATION,
    Icon: Activity,
    Page: lazyPiece(() => import("./platform/health-page")),
    isForStaff: true,
  },
  {
    key: "usage",
    label: { english: "Community usage" },
    group: ADMINISTRATION,
    Icon: ChartColumn,
    Page: lazyPiece(() => import("./platform/community-usage-page")),
    isForStaff: true,
  },
];
