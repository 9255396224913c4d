/*
 * Types into the picker's search as a user would and reads which languages remain on offer, then
 * chooses one and checks the stored preference and the page's language. The preferences live
 * outside the component, so each test starts by setting them back.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test } from "vitest";
import { LanguagePicker } from "./language-picker";
import { getPreferences, updatePreferences } from "./prefs";

beforeEach(() => {
  updatePreferences({ language: "system" });
  render(<LanguagePicker />);
});
afterEach(cleanup);

const options = () => screen.getAllByRole<HTMLOptionElement>("option").map(({ value }) => value);
const search = () => screen.getByRole<HTMLInputElement>("searchbox");

// The rows find a language by its code, by its own name with spaces around it, by its English
// name, and not at all. "system" remains in each.
test.each([
  ["zh", ["system", "zh-CN", "zh-TW"]],
  [" Brasil ", ["system", "pt-BR"]],
  ["portuguese", ["system", "pt-BR"]],
  ["klingon", ["system"]],
])("a search for '%s' finds %j", async (query, found) => {
  await userEvent.type(search(), query);
  expect(options()).toEqual(found);
});

test("a choice is kept, shown in its own language, and ends the search", async () => {
  await userEvent.type(search(), "german");
  await userEvent.selectOptions(screen.getByRole("combobox"), "Deutsch");
  expect(getPreferences().language).toBe("de");
  expect(document.documentElement.lang).toBe("de");
  expect(search().value).toBe("");
  await userEvent.type(search(), "klingon");
  // German isn't found by "klingon" but stays, being the current choice.
  expect(options()).toEqual(["system", "de"]);
  await userEvent.selectOptions(screen.getByRole("combobox"), "system");
  expect(getPreferences().language).toBe("system");
});
