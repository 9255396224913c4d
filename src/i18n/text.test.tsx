/*
 * Checks the tables of all languages against the English one, how placeholders are filled, and how
 * a mounted screen follows the language. Tables are fetched on demand and then kept in module
 * state, so tests that read one directly await `loadLanguage` first. Without that, `textFor` would
 * answer in English and a comparison with English would prove nothing.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { DESKTOP_TEXT, TEXT_CATALOG } from "./catalog/en";
import type { TextKey } from "./catalog/keys";
import { setSystemLanguages, UI_LANGUAGES, type UiLanguage } from "./language";
import { loadLanguage, textFor, useText } from "./text";

afterEach(() => {
  cleanup();
  resetPreferences();
});

const KEYS = Object.keys({ ...TEXT_CATALOG, ...DESKTOP_TEXT }) as TextKey[];
/**
 * The cast hides the values argument, so that a text can be read with its placeholders still
 * unfilled.
 */
const unfilledText = textFor as (language: UiLanguage, key: TextKey) => string;
const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();

test.each(UI_LANGUAGES)("every text of %s has the placeholders of the English one", async (language) => {
  await loadLanguage(language);
  // A text that the language lacks falls back to English and so counts as equal.
  const different = KEYS.filter(
    (key) => `${placeholders(unfilledText(language, key))}` !== `${placeholders(unfilledText("en", key))}`,
  );
  expect(different).toEqual([]);
});

test("every language has a table of its own", async () => {
  await Promise.all(UI_LANGUAGES.map(loadLanguage));
  // Two languages sharing a table, or one falling back to English, would make the set smaller than
  // 21.
  expect(new Set(UI_LANGUAGES.map((language) => textFor(language, "lang_system"))).size).toBe(21);
});

test("placeholders take their values as they are", () => {
  expect(textFor("en", "typing_many", { a: "{b} & $1", b: "Lin", n: 2 })).toBe(
    "{b} & $1, Lin and 2 others are typing",
  );
  expect(textFor("en", "nt_volume_value", { n: 60 })).toBe("60%");
});

test("Bengali texts count in Bengali digits, English ones among them don't", async () => {
  await loadLanguage("bn");
  expect(textFor("bn", "time_min_ago", { n: 15 })).toBe("১৫ মিনিট আগে");
  // The 12 belongs to a string, and only values of type number change their digits.
  expect(textFor("bn", "composer_message", { name: "Room 12" })).toContain("Room 12");
  expect(textFor("bn", "desktop_display", { id: 2 })).toBe("Display 2");
});

test("a text that a language lacks shows in English", async () => {
  await loadLanguage("fr");
  expect(textFor("fr", "settings_title")).toBe("Settings");
});

function SettingsLabel() {
  return <p>{useText()("nav_settings")}</p>;
}

test("a screen changes its language with the preference and with the computer's languages", async () => {
  render(<SettingsLabel />);
  act(() => updatePreferences({ language: "ar" }));
  // The Arabic table is fetched on first use, so the label is English until it arrives.
  await screen.findByText("الإعدادات");
  expect(document.documentElement.dir).toBe("rtl");
  act(() => updatePreferences({ language: "system" }));
  act(() => setSystemLanguages(["ko-KR"]));
  await screen.findByText("설정");
});
