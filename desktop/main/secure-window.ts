/**
 * The rules that every window keeps: it shows the app's own pages and nothing else, and what leads elsewhere opens in
 * the user's browser. The main window also tells the host when its page begins, ends or is ready.
 */
import type { BrowserWindow, Session, WebContents, WebPreferences } from "electron";
import { ORIGIN, VIDEO_EMBED_ORIGIN } from "../../contract/deployment";
import { isLocalPage } from "../shared/policy";
import { cancelDiscord, releaseSocialRenderer } from "./browser/browser-sign-in";
import { external } from "./browser/links";
import { openTarget } from "./foreground";
import type { Host } from "./host";
import { emitState } from "./state";

export const PICKER_PAGE = `${ORIGIN}/capture-picker`;

/** A page reaches the host through the bridge script alone. */
export function pagePreferences(host: Host, partition: Session): WebPreferences {
  return {
    session: partition,
    preload: host.preload,
    contextIsolation: true,
    nodeIntegration: false,
    sandbox: true,
    webviewTag: false,
  };
}

export function secureWindow(host: Host, window: BrowserWindow, isPicker = false): void {
  const page = window.webContents;
  const isOwnPage = (url: string) => (isPicker ? url === PICKER_PAGE : isLocalPage(url));
  // The page asked for a way out, not for an answer, so nobody is left to hear of a refusal.
  const leave = (url: string) => void external(host, url).catch(() => {});

  page.on("will-attach-webview", (event) => event.preventDefault());
  page.setWindowOpenHandler(({ url }) => {
    leave(url);
    return { action: "deny" };
  });
  page.on("will-frame-navigate", (event) => {
    const { url, isMainFrame } = event;
    if (!isMainFrame) {
      if (!isVideoPlayer(url)) event.preventDefault();
    } else if (!isOwnPage(url)) {
      event.preventDefault();
      leave(url);
    }
  });
  page.on("will-redirect", (event) => {
    if (!isLocalPage(event.url)) event.preventDefault();
  });
  // A frame can leave the whole window blank, about which nobody is asked.
  page.on("did-navigate", (_event, url) => {
    if (!isOwnPage(url)) window.loadURL(isPicker ? PICKER_PAGE : ORIGIN).catch(() => {});
  });
  if (!isPicker) followPage(host, page);
}

function isVideoPlayer(url: string): boolean {
  return URL.canParse(url) && new URL(url).origin === VIDEO_EMBED_ORIGIN;
}

function followPage(host: Host, page: WebContents): void {
  page.on("did-start-navigation", ({ url, isMainFrame, isSameDocument }) => {
    // This event also comes for a foreign page that is about to be refused; the present one then stays.
    if (isMainFrame && !isSameDocument && isLocalPage(url)) forgetPage(host, false);
  });
  page.on("render-process-gone", () => forgetPage(host, true));
  page.on("did-finish-load", () => {
    // Chromium counts the page as loading until it has also reported the stop, which comes right after.
    if (page.isLoadingMainFrame()) page.once("did-stop-loading", () => openWaitingPaths(host));
    else openWaitingPaths(host);
  });
}

/** Until the next page says otherwise it may be in the middle of something. */
function forgetPage(host: Host, gone: boolean): void {
  releaseSocialRenderer(host);
  cancelDiscord(host);
  host.captureChoice?.end(null);
  host.rendererBusy = true;
  host.rendererReported = false;
  host.rendererGone = gone;
  emitState(host);
}

function openWaitingPaths(host: Host): void {
  for (const target of host.pendingNavigation.splice(0)) openTarget(host, target);
}
