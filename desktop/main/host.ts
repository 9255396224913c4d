import type { BrowserWindow, Tray } from "electron";
import type { BuildInfo } from "../shared/bridge";
import type { PushChannel } from "../shared/channels";
import type { BrowserSignIns } from "./browser/browser-sign-in";
import type { SocialFlowStore } from "./browser/social-flow";
import type { CaptureChoice } from "./capture";
import type { PermissionStore } from "./permissions";
import type { PreferenceStore } from "./preferences";
import type { Updates } from "./updates/updater";

/** `dist/runtime-config.json`: the network that this build talks to. */
export interface DesktopNetworkConfig {
  origin: string;
  apiOrigin: string;
  websocketUrl: string;
  /** Further origins that the page may connect to. */
  connectOrigins: string[];
  updateOrigin: string;
  /** Code-signing publisher that a directly distributed update must carry. */
  publisherName: string | null;
  releaseApproved: boolean;
  privateUpdatesEnabled: boolean;
  updateKeys: { keyId: string; publicKey: string }[];
  updateAppId?: string;
}

/**
 * What the host's modules share, for the life of the process. `main.ts` makes the one record and hands it to each
 * module; a module changes only the members that it owns.
 */
export interface Host {
  readonly build: BuildInfo;
  readonly network: DesktopNetworkConfig;
  /** An unpackaged run on a profile of its own, which never touches the user's registrations. */
  readonly isolatedTest: boolean;
  /** The isolated run talks to a service on this machine. */
  readonly testApi: boolean;
  /** The application folder: `dist` and `desktop/resources` lie in it. */
  readonly appFolder: string;
  readonly userData: string;
  /** The bridge script that every window loads. */
  readonly preload: string;
  readonly preferences: PreferenceStore;
  readonly permissions: PermissionStore;

  main: BrowserWindow | null;
  tray: Tray | null;
  picker: BrowserWindow | null;
  /** The quit has been allowed: no further close or quit guard applies. */
  quitting: boolean;
  /** What is still done before the process ends, once every window has closed. */
  lastStep: (() => void) | null;
  /** True until a page has started and said otherwise. */
  rendererBusy: boolean;
  /** The present page has said itself whether it is busy. */
  rendererReported: boolean;
  /** The page's process has died: nothing is left that a quit could interrupt. */
  rendererGone: boolean;
  downloads: number;
  capturePending: boolean;
  /** The open screen-capture choice with the sources it offers. */
  captureChoice: CaptureChoice | null;
  cacheBytes: number;
  browserHandoff: boolean;
  protocolRegistered: boolean;
  /** App paths that wait until the main window has finished loading. */
  pendingNavigation: string[];
  /** Made once the platform is ready. */
  socialFlows: SocialFlowStore | null;
  /** The page's requests that wait for the user to come back from the browser. */
  browserSignIns: BrowserSignIns;
  updates: Updates | null;
}

export const PARTITION = "persist:vantro-desktop";

/** While busy the host refuses to quit, to clear the cache and to install an update. */
export function busy(host: Host): boolean {
  return host.rendererBusy || host.downloads > 0 || host.capturePending;
}

/** Sends a message to the main window's page; without a main window it is dropped. */
export function push(host: Host, channel: PushChannel, value?: unknown): void {
  if (host.main && !host.main.isDestroyed()) host.main.webContents.send(channel, value);
}
