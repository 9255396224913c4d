/**
 * The application menu. These windows have no menu bar, so what remains of it are its shortcuts. Those for editing,
 * zoom and full screen Chromium has by itself.
 */
import type { MenuItemConstructorOptions } from "electron";
import { BrowserWindow } from "./browser-window";
import type { Page } from "./page";

const TO_MENU = "pressKeys";

type Action = (page: Page) => void;

/** By the keys, written as `reportKeys` does. */
let shortcuts = new Map<string, Action>();

export class Menu {
  private constructor(private readonly template: readonly MenuItemConstructorOptions[]) {}

  static buildFromTemplate(template: MenuItemConstructorOptions[]): Menu {
    return new Menu(template);
  }

  static setApplicationMenu(menu: Menu): void {
    shortcuts = new Map(menu.template.flatMap(shortcutsOf));
  }
}

function shortcutsOf({ role, accelerator, click, submenu }: MenuItemConstructorOptions): [string, Action][] {
  if (Array.isArray(submenu)) return submenu.flatMap(shortcutsOf);
  if (role === "minimize") return [["Ctrl+M", minimize]];
  if (!accelerator || !click) return [];
  // The host's actions need neither the item nor the key event.
  return [[accelerator.replace(/^(CmdOrCtrl|CommandOrControl)\+/, "Ctrl+"), click as () => void]];
}

function minimize(page: Page): void {
  BrowserWindow.getAllWindows()
    .find((window) => window.webContents.page === page)
    ?.minimize();
}

/** Lets the menu's shortcuts work in a window. */
export async function installAccelerators(page: Page): Promise<void> {
  await page.expose(TO_MENU, (keys) => shortcuts.get(keys)?.(page));
  await page.addScript(`(${reportKeys})(${TO_MENU})`);
}

/**
 * Runs in the bridge's world. Only the user's hand counts, and what the page has taken is its own. On the document,
 * because on the window the bridge takes every key that would be an order to a browser.
 */
function reportKeys(report: (keys: string) => void): void {
  document.addEventListener(
    "keydown",
    ({ isTrusted, defaultPrevented, ctrlKey, altKey, shiftKey, key, code }) => {
      if (!isTrusted || defaultPrevented || !ctrlKey || altKey) return;
      // Where letters aren't Latin ones, the place of the key decides.
      const name = key > "~" && code.startsWith("Key") ? code.slice("Key".length) : key.toUpperCase();
      report(`Ctrl+${shiftKey ? "Shift+" : ""}${name}`);
    },
  );
}
