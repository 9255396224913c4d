/*
 * Emits Electron's right-click event on a mocked window and compares the menu template that the
 * handler builds with the expected entries, in order. Merging each case over `NOTHING` leaves only
 * the named fields different.
 */
import { BrowserWindow, Menu } from "electron";
import { expect, test, vi } from "vitest";
import { offerTextMenu } from "./text-menu";

const NOTHING = {
  isEditable: false,
  selectionText: "",
  misspelledWord: "",
  dictionarySuggestions: [],
  editFlags: { canCut: false, canCopy: false, canPaste: true },
};
const EDITING = ["cut", "copy", "paste"];

test.each([
  ["a text field", { isEditable: true }, EDITING],
  [
    "a misspelled word",
    { isEditable: true, misspelledWord: "helo", dictionarySuggestions: ["hello", "halo"] },
    ["hello", "halo", "Add to dictionary", "separator", ...EDITING],
  ],
  ["marked text", { selectionText: "Hello" }, ["copy"]],
  ["anything else", {}, null],
])("a right click on %s", (_, clicked, items) => {
  const window = new BrowserWindow();
  offerTextMenu(window);
  // Without this, a case that opens no menu would see the template of the case before.
  vi.mocked(Menu.buildFromTemplate).mockClear();
  window.webContents.emit("context-menu", {}, { ...NOTHING, ...clicked });
  const template = vi.mocked(Menu.buildFromTemplate).mock.lastCall?.[0];
  expect(template?.map(({ role, label, type }) => role ?? label ?? type) ?? null).toEqual(items);
});
