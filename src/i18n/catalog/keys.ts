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

/**
 * What rules, the service and the host say in English of what is wrong. Whole languages have it by its English words, so that
 * neither the rules nor the service need to know of any language.
 */
type Sentence =
  | "Enter your email address."
  | "Enter an email address like you@example.com."
  | "Enter your name."
  | "There is an invisible mark in that name that turns the text around. Type the name anew."
  | "Choose a name that people can see."
  | "Use at least {n} characters."
  | "Use at most {n} characters."
  | "Up to {n} characters."
  | "Your password can't be your email address."
  | "That email and password don't match."
  | "That code is wrong or has expired. Check it, or ask for a new one."
  | "Enter the 6-digit code from your authenticator app, or a backup code."
  | "That code is wrong or was used already. Try the next one."
  | "You need an invitation to join."
  | "That invitation code doesn't work."
  | "The password has just changed. Sign in again."
  | "This account is disabled."
  | "This account was deleted."
  | "This sign-in was ended before this computer was set up: it was signed out from another device (for example removed from the session list on your phone), or it expired. Sign in again to continue."
  | "No Vantro account uses that passkey."
  | "This computer won't use passkeys for Vantro."
  | "Allow sign-in pop-ups and try again."
  | "This sign-in has expired. Please try again."
  | "Can't reach the Vantro server. Check your connection and try again."
  | "The server had a problem. Try again in a moment."
  | "This Vantro server doesn't have email accounts yet. It needs an update."
  | "Many people are signing in. Try again in a moment."
  | "Something went wrong. Try again."
  | "Too many attempts. Try again in {wait}."
  | "a moment"
  | "a minute"
  | "{n} second"
  | "{n} seconds"
  | "{n} minutes"
  | "OS secure storage is unavailable. Enable your system credential store and try again."
  | "There's no room left on this computer, so Vantro can't keep anything here. Free some space, then try again."
  | 'Answer "{title}"'
  | "Couldn't save your answers."
  | "Agree to this community's rules first, then finish."
  | "Couldn't finish onboarding."
  | "This computer can't translate by itself."
  | "This message is already in that language."
  | "This computer can't identify the message's language."
  | "Couldn't tell which language this message is in."
  | "Translating from this language isn't available on this computer."
  | "The translation came back empty."
  | "Translation isn't available on this computer right now: its language model couldn't be loaded."
  | "Can't reach the server. Check your connection."
  | "That didn't work. Try again.";

export type Sentences = Readonly<Record<Sentence, string>>;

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
