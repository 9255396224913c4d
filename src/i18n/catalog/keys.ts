/** Which texts there are, which of them each language has, and what a text wants filled in. */
import type { DESKTOP_TEXT, TEXT_CATALOG } from "./en";

type EnglishTexts = typeof TEXT_CATALOG & typeof DESKTOP_TEXT;

export type TextKey = keyof EnglishTexts;

/** The first screens, the navigation, the settings groups and the desktop screens: every language has these. */
type SharedKey =
  | "lang_label"
  | "lang_system"
  | "lang_search"
  | "common_back"
  | "common_continue"
  | "common_email"
  | "common_password"
  | "common_your_name"
  | "common_copy"
  | "common_copied"
  | "common_cancel"
  | "signin_title"
  | "signin_button"
  | "signin_busy"
  | "signin_create"
  | "signup_button"
  | "nav_home"
  | "nav_dms"
  | "nav_activity"
  | "nav_messages"
  | "nav_later"
  | "nav_settings"
  | "nav_you"
  | "settings_profile"
  | "settings_account"
  | "settings_notifications"
  | "settings_calls"
  | "settings_appearance"
  | "settings_storage"
  | "settings_security"
  | "settings_about"
  | "desktop_desktop_settings"
  | "desktop_opening_vantro"
  | "desktop_try_again"
  | "desktop_share_your_screen"
  | "desktop_cancel"
  | "desktop_updates"
  | "call_security_waiting"
  | "signin_methods_unavailable"
  | "desktop_local_test"
  | "desktop_setup_title"
  | "desktop_setup_keys"
  | "state_failed"
  | "state_offline"
  | "state_offline_hint";

export type ShortCatalog = Readonly<Record<SharedKey, string>>;

export type WholeCatalog = Readonly<Record<keyof typeof TEXT_CATALOG | SharedKey, string>>;

type PlaceholderIn<Text> = Text extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PlaceholderIn<Rest>
  : never;

type Placeholder<Key extends TextKey> = PlaceholderIn<EnglishTexts[Key]>;

/** The arguments that follow a key: none, or a value for each placeholder of its text. */
export type TextValues<Key extends TextKey> = [Placeholder<Key>] extends [never]
  ? []
  : [values: Readonly<Record<Placeholder<Key>, string | number>>];

/** The keys of texts without placeholders, for tables of labels. */
export type LabelKey = { [Key in TextKey]: [Placeholder<Key>] extends [never] ? Key : never }[TextKey];
