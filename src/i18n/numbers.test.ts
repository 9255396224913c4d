/*
 * Checks sizes around the unit borders, and that plurals and decimal marks follow the language
 * preference, which is reset after each test.
 */
import { afterEach, expect, test } from "vitest";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { formatByteSize, formatMemberCount } from "./numbers";

afterEach(resetPreferences);

test.each([
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [10 * 1024, "10 KB"],
  [5.25 * 1024 ** 2, "5.3 MB"],
  [4 * 1024 ** 3, "4.0 GB"],
])("%d bytes read %s", (bytes, text) => {
  updatePreferences({ language: "en" });
  expect(formatByteSize(bytes)).toBe(text);
});

test("amounts follow the language", () => {
  updatePreferences({ language: "en" });
  expect([1, 3].map(formatMemberCount)).toEqual(["1 member", "3 members"]);
  updatePreferences({ language: "de" });
  // No German table is awaited: the comma comes from `toLocaleString`.
  expect(formatByteSize(1536)).toBe("1,5 KB");
});
