/** The languages of the page, and which of them the user gets. */
import { Listeners } from "../application/state/listeners";

/** Every language under its own name, in the order in which they are offered. */
export const UI_LANGUAGE_NAMES = {
  en: "English",
  bn: "বাংলা",
  "zh-CN": "简体中文",
  "zh-TW": "繁體中文",
  hi: "हिन्दी",
  ur: "اردو",
  ar: "العربية",
  id: "Bahasa Indonesia",
  ja: "日本語",
  ko: "한국어",
  vi: "Tiếng Việt",
  th: "ไทย",
  tr: "Türkçe",
  es: "Español",
  fr: "Français",
  de: "Deutsch",
  it: "Italiano",
  "pt-BR": "Português (Brasil)",
  ru: "Русский",
  nl: "Nederlands",
  pl: "Polski",
} as const;

export type UiLanguage = keyof typeof UI_LANGUAGE_NAMES;

export const UI_LANGUAGES = Object.keys(UI_LANGUAGE_NAMES) as readonly UiLanguage[];

const RIGHT_TO_LEFT: readonly string[] = ["ar", "ur"] satisfies UiLanguage[];
/** The scripts and regions that write traditional Chinese. */
const TRADITIONAL_CHINESE = ["hant", "tw", "hk", "mo"];

let systemLanguages: readonly string[] | null = null;
const listeners = new Listeners();

/** The computer's own languages, which the desktop host knows better than the browser does. */
export function setSystemLanguages(tags: readonly string[]): void {
  systemLanguages = [...tags];
  listeners.tell();
}

export const subscribeSystemLanguages = listeners.subscribe;

/** The language in force under a `language` preference: "system" or a code. */
export function resolveUiLanguage(preference: string): UiLanguage {
  if (preference === "system") return pickUiLanguage(systemLanguages ?? navigator.languages);
  return UI_LANGUAGES.find((code) => code === preference) ?? "en";
}

/** The first of the given language tags that the page speaks, whatever its region. */
export function pickUiLanguage(tags: readonly string[]): UiLanguage {
  for (const tag of tags) {
    const language = languageOfTag(tag);
    if (language) return language;
  }
  return "en";
}

function languageOfTag(tag: string): UiLanguage | undefined {
  const [language, ...details] = tag.toLowerCase().split(/[-_]/);
  if (language === "zh") {
    return details.some((detail) => TRADITIONAL_CHINESE.includes(detail)) ? "zh-TW" : "zh-CN";
  }
  if (language === "pt") return "pt-BR";
  return UI_LANGUAGES.find((code) => code === language);
}

export function textDirection(language: string): "rtl" | "ltr" {
  return RIGHT_TO_LEFT.includes(language) ? "rtl" : "ltr";
}
