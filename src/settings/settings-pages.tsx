/** The pages of the user's settings, in the order in which they are listed. A page exists as soon as it has its row. */
import { Keyboard, type LucideIcon, ShieldCheck, UserRoundPen } from "lucide-react";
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
    key: "shortcuts",
    label: "settings_shortcuts",
    group: "settings_app_group",
    Icon: Keyboard,
    Page: lazyPiece(() => import("./shortcuts-page")),
  },
];
