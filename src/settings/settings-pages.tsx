/** The pages of the user's settings, in the order in which they are listed. A page exists as soon as it has its row. */
import {
  Bell,
  CircleUserRound,
  Code,
  Headphones,
  Keyboard,
  type LucideIcon,
  Palette,
  ShieldCheck,
  SlidersHorizontal,
  Smartphone,
  UserRoundPen,
} from "lucide-react";
import type { ComponentType } from "react";
import type { SettingsPage } from "../application/navigation/routes";
import { lazyPiece } from "../application/ui/lazy-piece";
import type { LabelKey } from "../i18n/catalog/keys";

interface UserSettingsPage {
  key: SettingsPage;
  label: LabelKey;
  group: LabelKey;
  Icon: LucideIcon;
  Page: ComponentType<{ title: string }>;
  /** It is listed where the service offers at least one of these. */
  needs?: readonly string[];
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
];
