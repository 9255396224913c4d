/** The menu of a right click on text. Chromium has one of its own, Electron leaves it to the app. */
import { type BrowserWindow, type ContextMenuParams, Menu, type MenuItemConstructorOptions } from "electron";

export function offerTextMenu(window: BrowserWindow): void {
  window.webContents.on("context-menu", (_event, clicked) => {
    // Editable text wins over a selection: a marked passage in a text field gets all three editing
    // entries, not just copy.
    const items = clicked.isEditable
      ? [...spellingItems(window, clicked), ...editingItems(clicked)]
      : copyItem(clicked);
    // A click on neither a field nor marked text yields an empty list, and no menu opens.
    if (items.length > 0) Menu.buildFromTemplate(items).popup({ window });
  });
}

function spellingItems(
  { webContents }: BrowserWindow,
  { misspelledWord, dictionarySuggestions }: ContextMenuParams,
): MenuItemConstructorOptions[] {
  if (!misspelledWord) return [];
  // A misspelled word without suggestions still gets the dictionary entry. The separator comes
  // along only here, so it can't stand alone above the editing entries.
  return [
    ...dictionarySuggestions.map((word) => ({
      label: word,
      click: () => webContents.replaceMisspelling(word),
    })),
    {
      label: "Add to dictionary",
      click: () => void webContents.session.addWordToSpellCheckerDictionary(misspelledWord),
    },
    { type: "separator" },
  ];
}

function editingItems({ editFlags }: ContextMenuParams): MenuItemConstructorOptions[] {
  return [
    { role: "cut", enabled: editFlags.canCut },
    { role: "copy", enabled: editFlags.canCopy },
    { role: "paste", enabled: editFlags.canPaste },
  ];
}

function copyItem({ selectionText }: ContextMenuParams): MenuItemConstructorOptions[] {
  // A selection of nothing but white space counts as none.
  return selectionText.trim() ? [{ role: "copy" }] : [];
}
