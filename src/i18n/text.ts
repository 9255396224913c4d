/**
 * The words of the screens in the user's language. English is always there; every other language is fetched when it
 * is first asked for, and until its table has arrived, and for what it lacks, the English text stands in.
 */
import { useSyncExternalStore } from "react";
import { getPreferences, subscribePreferences } from "../application/preferences/prefs";
import { Listeners } from "../application/state/listeners";
import { DESKTOP_TEXT, TEXT_CATALOG } from "./catalog/en";
import type { Sentences, ShortCatalog, TextKey, TextValues } from "./catalog/keys";
import { resolveUiLanguage, subscribeSystemLanguages, type UiLanguage } from "./language";

type Catalog = Readonly<Partial<Record<TextKey, string>>>;

export type Translate = <Key extends TextKey>(key: Key, ...values: TextValues<Key>) => string;

const ENGLISH: Readonly<Record<TextKey, string>> = { ...TEXT_CATALOG, ...DESKTOP_TEXT };

const CATALOGS: Record<
  Exclude<UiLanguage, "en">,
  () => Promise<{ texts: ShortCatalog; sentences?: Sentences }>
> = {
  bn: () => import("./catalog/bn"),
  "zh-CN": () => import("./catalog/zh-cn"),
  "zh-TW": () => import("./catalog/zh-tw"),
  hi: () => import("./catalog/hi"),
  ur: () => import("./catalog/ur"),
  ar: () => import("./catalog/ar"),
  id: () => import("./catalog/id"),
  ja: () => import("./catalog/ja"),
  ko: () => import("./catalog/ko"),
  vi: () => import("./catalog/vi"),
  th: () => import("./catalog/th"),
  tr: () => import("./catalog/tr"),
  es: () => import("./catalog/es"),
  fr: () => import("./catalog/fr"),
  de: () => import("./catalog/de"),
  it: () => import("./catalog/it"),
  "pt-BR": () => import("./catalog/pt-br"),
  ru: () => import("./catalog/ru"),
  nl: () => import("./catalog/nl"),
  pl: () => import("./catalog/pl"),
};

/** Bengali dates and texts write numbers in these digits, so a count beside them does too. */
const OWN_DIGITS: Partial<Record<UiLanguage, string>> = { bn: "০১২৩৪৫৬৭৮৯" };

const loaded = new Map<UiLanguage, Catalog>([["en", ENGLISH]]);
const sentencesOf = new Map<UiLanguage, Sentences>();
const loading = new Map<UiLanguage, Promise<void>>([["en", Promise.resolve()]]);
const translators = new Map<UiLanguage, Translate>();
const listeners = new Listeners();

/** Start-up awaits this, so that the first paint already speaks the user's language. */
export function loadLanguage(language: UiLanguage): Promise<void> {
  const running = loading.get(language);
  if (running) return running;
  const load = fetchCatalog(language);
  loading.set(language, load);
  return load;
}

async function fetchCatalog(language: UiLanguage): Promise<void> {
  if (language === "en") return;
  const { texts, sentences } = await CATALOGS[language]();
  loaded.set(language, texts);
  if (sentences) sentencesOf.set(language, sentences);
  // A new function tells the screens that hold the old one to render again.
  translators.delete(language);
  listeners.tell();
}

export function textFor<Key extends TextKey>(
  language: UiLanguage,
  key: Key,
  ...[values]: TextValues<Key>
): string {
  // A failed load stays unhandled on purpose: the page reloads itself when a piece of it can't be fetched.
  if (!loaded.has(language)) void loadLanguage(language);
  const text = loaded.get(language)?.[key];
  if (!values) return text ?? ENGLISH[key];
  return text === undefined
    ? fillPlaceholders(ENGLISH[key], values)
    : fillPlaceholders(text, values, OWN_DIGITS[language]);
}

/** Whether the language has this text itself, as far as its table has arrived. */
export function isTranslated(language: UiLanguage, key: TextKey): boolean {
  return loaded.get(language)?.[key] !== undefined;
}

function fillPlaceholders(
  text: string,
  values: Readonly<Record<string, string | number>>,
  digits?: string,
): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name) => {
    const value = values[name] ?? placeholder;
    if (typeof value === "string" || !digits) return String(value);
    return String(value).replace(/\d/g, (digit) => digits.charAt(Number(digit)));
  });
}

/** What came as an English sentence, in the language in force as far as that has it. */
export function say(sentence: string): string {
  const language = resolveUiLanguage(getPreferences().language);
  const sentences = Object.entries(sentencesOf.get(language) ?? {});
  const sayIt = (english: string): string => {
    for (const [pattern, text] of sentences) {
      const values = valuesIn(pattern, english);
      if (!values) continue;
      const { n, wait } = values;
      const own = { ...values, ...(n && { n: Number(n) }), ...(wait && { wait: sayIt(wait) }) };
      return fillPlaceholders(text, own, OWN_DIGITS[language]);
    }
    return english;
  };
  return sayIt(sentence);
}

/** What stands in the placeholders' places; null for another sentence. */
function valuesIn(pattern: string, sentence: string): Record<string, string> | null {
  const escaped = pattern.replace(/[.?()]/g, "\\$&").replace("{n}", "(?<n>\\d+)");
  const found = new RegExp(`^${escaped.replace(/\{(\w+)\}/, "(?<$1>.+)")}$`, "s").exec(sentence);
  return found && { ...found.groups };
}

/** The texts in the language in force, for code outside screens. */
export function currentTexts(): Translate {
  const language = resolveUiLanguage(getPreferences().language);
  const known = translators.get(language);
  if (known) return known;
  const translate: Translate = (key, ...values) => textFor(language, key, ...values);
  translators.set(language, translate);
  return translate;
}

/** The texts for a screen, which renders again whenever the language changes. */
export function useText(): Translate {
  return useSyncExternalStore(subscribeTexts, currentTexts);
}

function subscribeTexts(listener: () => void): () => void {
  const unsubscribePreferences = subscribePreferences(listener);
  const unsubscribeLanguages = subscribeSystemLanguages(listener);
  const unsubscribeTexts = listeners.subscribe(listener);
  return () => {
    unsubscribePreferences();
    unsubscribeLanguages();
    unsubscribeTexts();
  };
}
