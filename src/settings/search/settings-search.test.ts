import { expect, test } from "vitest";
import { type ListedSettings, SETTINGS_SEARCH_INDEX } from "./settings-index";
import { matchesSettingsSearch } from "./settings-search";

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

test.each([
  ["Voice", ["calls", "leaderboards"]],
  ["sign out", ["devices"]],
  ["mic", ["calls"]],
  ["colour theme", ["appearance"]],
  [" ÉRSCHEIN ", ["appearance"]],
  ["quota", ["usage"]],
  ["economy", ["desktop"]],
  ["zzz", []],
  ["  ", Object.keys(SETTINGS_SEARCH_INDEX)],
])("%j finds %j", (query, pages) => {
  expect(found(query)).toEqual(pages);
});
