/** The main window: its placement across starts, and what happens when the user closes it. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { BrowserWindow, type Session, screen } from "electron";
import { ORIGIN } from "../../contract/deployment";
import { MINIMUM_SIZE, restoreWindow, type WindowState } from "../shared/window-state";
import { show } from "./foreground";
import type { Host } from "./host";
import { reviveDeadPage } from "./page-recovery";
import { replacePrivateFile } from "./private-file";
import { confirmLeaving, explainStaying, wouldInterrupt } from "./quit";
import { pagePreferences, secureWindow } from "./secure-window";
import { offerTextMenu } from "./text-menu";

const SAVE_DELAY = 500;

/**
 * Builds the window hidden, then attaches its rules before the page starts to load, so that no
 * event of the page comes too early for them.
 */
export function makeWindow(host: Host, partition: Session): void {
  const placementFile = join(host.userData, "window.json");
  const placement = restoreWindow(readPlacement(placementFile), workAreas());
  const window = openHidden(host, partition, placement);
  host.main = window;
  secureWindow(host, window);
  reviveDeadPage(host, window);
  offerTextMenu(window);
  if (host.isolatedTest) window.on("page-title-updated", (event) => event.preventDefault());
  // `bounds` holds the normal size only, so the maximised state is applied separately, just before
  // the window is shown.
  window.once("ready-to-show", () => {
    if (placement.maximized) window.maximize();
    show(host);
  });
  keepPlacement(window, placementFile, placement.maximized);
  guardClosing(host, window);
  window.on("closed", () => {
    host.main = null;
  });
  window.loadURL(ORIGIN).catch((error) => {
    // A window closed during loading also makes the load fail, which is nothing to report.
    if (!window.isDestroyed()) console.error("The main window's page did not load:", error);
  });
}

/**
 * The minimum never exceeds the restored size: with a minimum width of 900 and restored bounds of
 * 700, it becomes 700. Otherwise the window would be forced wider than its placement.
 */
function openHidden(host: Host, partition: Session, { bounds }: WindowState): BrowserWindow {
  return new BrowserWindow({
    ...bounds,
    minWidth: Math.min(MINIMUM_SIZE.width, bounds.width),
    minHeight: Math.min(MINIMUM_SIZE.height, bounds.height),
    title: host.isolatedTest ? "Vantro — isolated local QA" : "Vantro",
    backgroundColor: "#1e1f22",
    show: false,
    icon: join(host.appFolder, "desktop/resources", process.platform === "win32" ? "icon.ico" : "icon.png"),
    webPreferences: {
      ...pagePreferences(host, partition),
      webSecurity: true,
      spellcheck: true,
      backgroundThrottling: true,
    },
  });
}

/**
 * A missing or unreadable file gives null, and the result stays `unknown` because its shape is
 * left to `restoreWindow`.
 */
function readPlacement(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return null;
  }
}

/**
 * Puts the primary display first. The full list contains it too, hence the filter by id.
 */
function workAreas() {
  const primary = screen.getPrimaryDisplay();
  const others = screen.getAllDisplays().filter((display) => display.id !== primary.id);
  return [primary, ...others].map((display) => display.workArea);
}

function keepPlacement(window: BrowserWindow, path: string, wasMaximized: boolean): void {
  // A minimised window doesn't say whether it comes back maximised.
  let lastMaximized = wasMaximized;
  let waiting: NodeJS.Timeout | undefined;

  // Also runs directly on "close", so it cancels a waiting save first. A destroyed window can't be
  // asked for its bounds.
  const save = () => {
    clearTimeout(waiting);
    if (window.isDestroyed()) return;
    // Maximised and then minimised, a window reports false for the first, and `lastMaximized`
    // supplies the true.
    const maximized = window.isMaximized() || (window.isMinimized() && lastMaximized);
    const state: WindowState = { bounds: window.getNormalBounds(), maximized };
    try {
      replacePrivateFile(path, JSON.stringify(state));
    } catch {
      // The window then opens where it was saved before.
    }
  };
  // A drag emits many events; each restarts the wait, so the file is written once the window
  // rests.
  const saveSoon = () => {
    clearTimeout(waiting);
    waiting = setTimeout(save, SAVE_DELAY);
  };

  window.on("maximize", () => {
    lastMaximized = true;
    saveSoon();
  });
  window.on("unmaximize", () => {
    lastMaximized = false;
    saveSoon();
  });
  window.on("resize", saveSoon);
  window.on("move", saveSoon);
  // Saves at once, since after the delay the window may be gone.
  window.on("close", save);
}

/**
 * `closing` is true only from a close that was let through until the page objects or another close
 * begins. It tells a page that blocks the closing from one that blocks a navigation. The tray
 * comes before the check for calls because a hidden window interrupts nothing.
 */
function guardClosing(host: Host, window: BrowserWindow): void {
  let closing = false;
  window.on("close", (event) => {
    closing = false;
    if (!host.quitting && host.preferences.value.closeToTray && host.tray) {
      event.preventDefault();
      window.hide();
    } else if (!host.quitting && wouldInterrupt(host)) {
      event.preventDefault();
      explainStaying(window, "Finish your call, screen sharing and transfers before quitting Vantro.");
    } else {
      closing = true;
    }
  });
  // A page that hangs never says whether it may go.
  window.on("unresponsive", () => {
    // Skips the page's say and the "close" event, but "closed" still comes and clears `host.main`.
    if (closing) window.destroy();
  });
  // Comes when the page's "beforeunload" listeners ask to stay, also before it goes to another document.
  window.webContents.on("will-prevent-unload", (event) => {
    // Preventing the event lets the page go. Past this line it is left alone, so the page stays
    // while the user is asked.
    if (!closing) return event.preventDefault();
    closing = false;
    void confirmLeaving(host, window);
  });
}
