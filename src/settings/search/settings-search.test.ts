import { beforeEach, expect, test } from "vitest";
import { resetPreferences, updatePreferences } from "../../application/preferences/prefs";
import { loadLanguage } from "../../i18n/text";
import { type ListedSettings, SETTINGS_SEARCH_INDEX } from "./settings-index";
import { findSoughtLine, matchesSettingsSearch } from "./settings-search";

const LABELS: Partial<Record<ListedSettings, string>> = {
  account: "My Account",
  calls: "Voice & Audio",
  leaderboards: "Leaderboards",
  appearance: "Erscheinungsbild é",
};

const found = (query: string) =>
  (Object.keys(SETTINGS_SEARCH_INDEX) as ListedSettings[]).filter((key) =>
    matchesSettingsSearch(key, LABELS[key] ?? key, query),
  );

beforeEach(resetPreferences);

test.each([
  ["Voice", ["calls", "leaderboards"]],
  ["sign out", ["account", "security", "devices"]],
  ["mic", ["calls"]],
  ["colour theme", ["appearance"]],
  [" ÉRSCHEIN ", ["appearance"]],
  ["quota", ["usage"]],
  ["camera", ["calls"]],
  ["economy", ["desktop"]],
  ["zzz", []],
])("%s finds %j", (query, pages) => {
  expect(found(query)).toEqual(pages);
});

test("blanks find everything, as do words that tell nothing, but not the letters within them", () => {
  const all = Object.keys(SETTINGS_SEARCH_INDEX);
  expect([found("  "), found("how do I")]).toEqual([all, all]);
  expect(found("top").length).toBeLessThan(all.length / 2);
});

test.each([
  ["louder", ["calls", "notifications"], "Output volume"],
  ["bigger letters", ["appearance"], "Text size"],
  ["turn on dark mode", ["appearance"], "Theme"],
  ["who can write to me", ["security"], "Who can message you directly"],
  ["delete my account", ["account"], "Delete account"],
  ["change my password", ["account"], "Password"],
  ["log out everywhere", ["account"], "Log out of all devices"],
  ["quiet for an hour", ["notifications"], "Notification overview"],
  ["block somebody", ["security"], "Blocked people"],
  ["new phone", ["devices"], null],
] as const)("“%s” leads to its line", (query, pages, line) => {
  expect(found(query)).toEqual(pages);
  expect(findSoughtLine(pages[0], query)).toBe(line);
});

test("in another language, lines are found by their titles, and by the English words too", async () => {
  updatePreferences({ language: "zh-CN" });
  await loadLanguage("zh-CN");
  expect(found("文字大小")).toEqual(["appearance"]);
  expect(found("dark")).toEqual(["appearance"]);
});
