/** The `electron` of the host process when it runs on the system's Chromium: just what the host uses of it. */
import { EventEmitter } from "node:events";
import { preparations } from "./browser-window";
import { installAccelerators } from "./menu";
import { watchPermissions } from "./permissions";
import { appSession } from "./session";

export { app } from "./app";
export { BrowserWindow } from "./browser-window";
export { desktopCapturer } from "./desktop-capturer";
export { dialog } from "./dialog";
export { ipcMain } from "./ipc";
export { Menu } from "./menu";
export { nativeImage } from "./native-image";
export { net } from "./net";
export { Notification } from "./notification";
export { powerMonitor } from "./power-monitor";
export { safeStorage } from "./safe-storage";
export { screen } from "./screen";
export { session } from "./session";
export { shell } from "./shell";
export { Tray } from "./tray";

/** This runtime comes with the system's packages, so nothing here ever announces an update. */
export const autoUpdater = new EventEmitter();

preparations.push(
  (page, contents) => watchPermissions(page, contents, appSession.permissionHandlers),
  (page) => installAccelerators(page),
);
