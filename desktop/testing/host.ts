/*
 * Builds a complete `Host` for tests around one fresh temporary folder and a new `BrowserWindow`.
 * The folder's removal is registered with the running test, so `testHost` has to be called inside
 * one. Whatever the caller passes in `changes` is spread last and wins over the defaults.
 */
import { join } from "node:path";
import { BrowserWindow } from "electron";
import { ORIGIN } from "../../contract/deployment";
import { emptyBrowserSignIns } from "../main/browser/browser-sign-in";
import type { Host } from "../main/host";
import { PermissionStore } from "../main/permissions";
import { PreferenceStore } from "../main/preferences";
import { temporaryFolder } from "./files";

/** A host on a new folder of its own whose main window shows the app and is idle. */
export function testHost(changes: Partial<Host> = {}): Host {
  // One folder stands for `appFolder` and `userData` and holds the paths of the preload and both
  // stores. A test that replaces `userData` through `changes` leaves the others on this folder.
  const userData = temporaryFolder();
  const main = new BrowserWindow();
  // Not awaited, because the function is synchronous: callers get the host while the load may
  // still be going on.
  void main.loadURL(`${ORIGIN}/home`);
  return {
    build: {
      version: "1.2.3",
      commit: "0".repeat(40),
      timestamp: "2026-01-02T03:04:05.000Z",
      channel: "stable",
      distribution: "development",
      updateLab: false,
    },
    network: {
      origin: ORIGIN,
      apiOrigin: "https://api.vantro.example",
      websocketUrl: "wss://api.vantro.example/v1/ws",
      connectOrigins: ["https://media.vantro.example", "wss://media.vantro.example"],
      updateOrigin: "https://updates.vantro.example/desktop-updates",
      publisherName: null,
      releaseApproved: false,
      privateUpdatesEnabled: false,
      updateKeys: [],
    },
    isolatedTest: false,
    testApi: false,
    appFolder: userData,
    userData,
    preload: join(userData, "preload.cjs"),
    preferences: new PreferenceStore(join(userData, "desktop-preferences.json")),
    permissions: new PermissionStore(join(userData, "device-permissions.json")),
    main,
    tray: null,
    picker: null,
    quitting: false,
    lastStep: null,
    rendererBusy: false,
    rendererReported: true,
    rendererGone: false,
    downloads: 0,
    capturePending: false,
    captureChoice: null,
    cacheBytes: 0,
    browserHandoff: false,
    protocolRegistered: false,
    pendingNavigation: [],
    socialFlows: null,
    browserSignIns: emptyBrowserSignIns(),
    updates: null,
    ...changes,
  };
}
