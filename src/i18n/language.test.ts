/*
 * Checks how language tags, a stored preference and the computer's languages lead to one of the
 * page's languages, and which codes run from right to left. The computer's languages are module
 * state that no test resets, so the comparison with the browser's list has to come before the
 * first `setSystemLanguages`.
 */
import { expect, test } from "vitest";
import { pickUiLanguage, resolveUiLanguage, setSystemLanguages, textDirection } from "./language";

test.each([
  [["zh_TW"], "zh-TW"],
  [["zh-Hans-HK"], "zh-TW"],
  [["zh-SG"], "zh-CN"],
  [["zh"], "zh-CN"],
  [["pt-PT"], "pt-BR"],
  [["ES-mx"], "es"],
  [["fr-CA", "en"], "fr"],
  [["sw", "es-419"], "es"],
  [["sw"], "en"],
  [[], "en"],
])("picks from the language tags %j: %s", (tags, language) => {
  expect(pickUiLanguage(tags)).toBe(language);
});

test("a chosen language stands, an unknown one reads as English", () => {
  expect(resolveUiLanguage("pt-BR")).toBe("pt-BR");
  expect(resolveUiLanguage("pt")).toBe("en");
});

test("the computer's languages take the place of the browser's, even when there are none", () => {
  expect(resolveUiLanguage("system")).toBe(pickUiLanguage(navigator.languages));
  setSystemLanguages(["bn-BD"]);
  expect(resolveUiLanguage("system")).toBe("bn");
  // An empty list isn't null, so the browser's languages don't step in.
  setSystemLanguages([]);
  expect(resolveUiLanguage("system")).toBe("en");
});

test("Arabic and Urdu are written from right to left", () => {
  expect(["ar", "ur", "en", "he"].map(textDirection)).toEqual(["rtl", "rtl", "ltr", "ltr"]);
});
