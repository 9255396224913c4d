/** The application menu and the icon in the system tray. */
import { join } from "node:path";
import { app, Menu, type MenuItemConstructorOptions, nativeImage, Tray } from "electron";
import { PUSHES } from "../shared/channels";
import { show } from "./foreground";
import { type Host, push } from "./host";

/**
 * A failing tray yields null instead of an error, so the application menu stands in either case.
 * The host keeps the tray because Electron removes the icon once the object is garbage collected.
 */
export function menu(host: Host): void {
  Menu.setApplicationMenu(Menu.buildFromTemplate(applicationMenu(host)));
  host.tray = makeTray(host);
}

/**
 * Entries with a `role` get their label, shortcut and action from Electron; the others need the
 * host or the app and bring their own `click`.
 */
function applicationMenu(host: Host): MenuItemConstructorOptions[] {
  return [
    {
      label: "Vantro",
      submenu: [
        { label: "Desktop settings", accelerator: "CmdOrCtrl+,", click: () => openSettings(host) },
        { label: "Check for updates", click: () => checkForUpdates(host) },
        { type: "separator" },
        { label: "Quit Vantro", accelerator: "CmdOrCtrl+Q", click: () => app.quit() },
      ],
    },
    {
      label: "Edit",
      submenu: [
        { role: "undo" },
        { role: "redo" },
        { type: "separator" },
        { role: "cut" },
        { role: "copy" },
        { role: "paste" },
        { role: "selectAll" },
      ],
    },
    {
      label: "View",
      submenu: [{ role: "resetZoom" }, { role: "zoomIn" }, { role: "zoomOut" }, { role: "togglefullscreen" }],
    },
    { label: "Window", submenu: [{ role: "minimize" }, { role: "zoom" }] },
  ];
}

/**
 * The page draws the settings, so the push alone could open them in a window that nobody sees.
 */
function openSettings(host: Host): void {
  show(host);
  push(host, PUSHES.settings);
}

/**
 * Without an updater the optional chain ends early and only the settings open. The empty `catch`
 * keeps a refusal from becoming an unhandled rejection.
 */
function checkForUpdates(host: Host): void {
  openSettings(host);
  // The settings that just opened say why a check was refused.
  host.updates?.action("check").catch(() => {});
}

function makeTray(host: Host): Tray | null {
  try {
    const icon = nativeImage.createFromPath(join(host.appFolder, "desktop/resources/icon.png"));
    const tray = new Tray(icon.resize({ width: 24, height: 24 }));
    tray.setToolTip("Vantro");
    tray.setContextMenu(
      Menu.buildFromTemplate([
        { label: "Open Vantro", click: () => show(host) },
        { label: "Desktop settings", click: () => openSettings(host) },
        { type: "separator" },
        { label: "Quit", click: () => app.quit() },
      ]),
    );
    // Electron emits this on Windows and macOS only; elsewhere the first menu entry does the same.
    tray.on("double-click", () => show(host));
    return tray;
  } catch {
    return null; // not every desktop has a tray; closing the window then quits
  }
}
