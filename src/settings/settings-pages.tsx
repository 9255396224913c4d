/** The pages of the settings. One that is built has its component here, and its entry shows from then on. */
import {
  Bell,
  Clapperboard,
  CodeXml,
  Flame,
  Headphones,
  Keyboard,
  type LucideIcon,
  Palette,
  ShieldCheck,
  SlidersHorizontal,
  Smartphone,
  Trophy,
  UserRound,
  UserRoundPen,
} from "lucide-react";
import type { ComponentType } from "react";
import type { SettingsPage } from "../application/navigation/routes";
import type { BuiltSettingsPage } from "../application/navigation/screens";
import { lazyPiece } from "../application/ui/lazy-piece";
import type { LabelKey } from "../i18n/catalog/keys";

export const SETTINGS_SCREENS: Readonly<Record<BuiltSettingsPage, ComponentType>> = {
  profile: lazyPiece(() => import("./profile/profile-page")),
  security: lazyPiece(() => import("./privacy/privacy-page")),
  shortcuts: lazyPiece(() => import("./shortcuts-page")),
};

interface PageEntry {
  key: SettingsPage;
  label: LabelKey;
  Icon: LucideIcon;
  /** The service offers at least one of these. */
  needs?: readonly string[];
}

export const PAGE_GROUPS: readonly { title: LabelKey; pages: readonly PageEntry[] }[] = [
  {
    title: "settings_user_group",
    pages: [
      { key: "account", label: "settings_account", Icon: UserRound },
      { key: "profile", label: "settings_profile", Icon: UserRoundPen },
      { key: "security", label: "settings_security", Icon: ShieldCheck },
      { key: "devices", label: "settings_devices", Icon: Smartphone },
    ],
  },
  {
    title: "settings_app_group",
    pages: [
      { key: "appearance", label: "settings_appearance", Icon: Palette },
      { key: "calls", label: "settings_calls", Icon: Headphones },
      { key: "notifications", label: "settings_notifications", Icon: Bell },
      { key: "shortcuts", label: "settings_shortcuts", Icon: Keyboard },
      { key: "leaderboards", label: "settings_leaderboards", Icon: Trophy },
      { key: "points", label: "settings_points", Icon: Flame, needs: ["points"] },
      { key: "advanced", label: "settings_advanced", Icon: SlidersHorizontal },
      { key: "developer", label: "settings_developer", Icon: CodeXml, needs: ["bots", "oauth-apps"] },
      { key: "creators", label: "settings_creators", Icon: Clapperboard, needs: ["creator-program"] },
    ],
  },
];
