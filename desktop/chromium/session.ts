/** The one session of the app: all its windows share Chromium's profile, and its web origin has one handler. */
import { EventEmitter } from "node:events";
import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Session as ElectronSession } from "electron";
import { browser } from "./browser";
import { BrowserWindow } from "./browser-window";
import { fetchFromHost } from "./net";
import type { Handler } from "./origin-server";

type CheckHandler = Parameters<ElectronSession["setPermissionCheckHandler"]>[0];
type RequestHandler = Parameters<ElectronSession["setPermissionRequestHandler"]>[0];
type DisplayMediaHandler = Parameters<ElectronSession["setDisplayMediaRequestHandler"]>[0];

/** Who decides on what the pages wish to use; without a handler nothing is granted. */
export interface PermissionHandlers {
  check: CheckHandler;
  request: RequestHandler;
  displayMedia: DisplayMediaHandler;
}

/** Emits "will-download" as Electron's session does. */
class Session extends EventEmitter {
  readonly permissionHandlers: PermissionHandlers = { check: null, request: null, displayMedia: null };
  originHandler: Handler | null = null;

  readonly protocol = {
    /** Sees the requests for the app's own origin; Chromium sends all others to the network by itself. */
    handle: (_scheme: "https", handler: Handler): void => {
      this.originHandler = handler;
    },
  };

  /** Goes to the network from this process, past the pages and their origin's handler. */
  fetch = fetchFromHost;

  setPermissionCheckHandler(handler: CheckHandler): void {
    this.permissionHandlers.check = handler;
  }

  setPermissionRequestHandler(handler: RequestHandler): void {
    this.permissionHandlers.request = handler;
  }

  setDisplayMediaRequestHandler(handler: DisplayMediaHandler): void {
    this.permissionHandlers.displayMedia = handler;
  }

  async getCacheSize(): Promise<number> {
    const folder = join(browser().profile, "Default/Cache/Cache_Data");
    // Before the first page there is no cache, and Chromium may remove a file at any time.
    const names = await readdir(folder).catch(() => []);
    const sizes = names.map((name) =>
      stat(join(folder, name))
        .then((file) => file.size)
        .catch(() => 0),
    );
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
  }

  async clearCache(): Promise<void> {
    const page = BrowserWindow.getAllWindows().find((window) => window.webContents.page)?.webContents.page;
    if (!page) throw new Error("The cache can be cleared while a window is open");
    await page.session.send("Network.clearBrowserCache");
  }
}

export const appSession = new Session();

export const session = {
  fromPartition: (_partition: string) => appSession,
};
