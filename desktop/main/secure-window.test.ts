/*
 * Drives the rules of secureWindow by raising Electron's page events on a fake window and looking
 * at what was prevented, loaded, sent or opened outside. Each test starts with a fresh main window
 * and host, already wired together, so an emitted event runs the real listeners. The first group
 * covers where a window may go, the second how the host's record of its page changes as documents
 * start, die or finish loading.
 */
import { BrowserWindow, shell } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { ORIGIN, VIDEO_EMBED_ORIGIN } from "../../contract/deployment";
import { PUSHES } from "../shared/channels";
import { preventable } from "../testing/electron";
import { testHost } from "../testing/host";
import type { Host } from "./host";
import { secureWindow } from "./secure-window";

const OWN_SITE = "https://www.vantro.example/help";

let host: Host;
let main: BrowserWindow;
beforeEach(() => {
  vi.clearAllMocks();
  main = new BrowserWindow();
  host = testHost({ main });
  secureWindow(host, main);
});

/**
 * Raises one event as Electron would and tells whether a listener prevented it. Listeners run
 * synchronously inside emit, so the flag is final when it is read.
 */
function isRefused(window: BrowserWindow, event: string, details: object): boolean {
  const raised = Object.assign(preventable(), details);
  window.webContents.emit(event, raised);
  return raised.defaultPrevented;
}

describe("navigation", () => {
  // A main frame is held to the app's pages and a subframe to the video player's origin alone, so
  // ORIGIN itself is refused in a subframe. The http variant fails because the scheme is part of
  // an origin, and "nonsense" is refused without throwing because URL.canParse is asked first.
  it.each([
    [`${ORIGIN}/home/c/1?a=b`, true, false],
    [`${ORIGIN}/capture-picker`, true, true],
    [OWN_SITE, true, true],
    ["file:///etc/passwd", true, true],
    [`${VIDEO_EMBED_ORIGIN}/embed/1`, false, false],
    [`${VIDEO_EMBED_ORIGIN.replace("https:", "http:")}/embed/1`, false, true],
    ["https://example.com/", false, true],
    [`${ORIGIN}/home`, false, true],
    ["nonsense", false, true],
  ])("to %s (main frame: %s) is refused: %s", (url, isMainFrame, refused) => {
    expect(isRefused(main, "will-frame-navigate", { url, isMainFrame })).toBe(refused);
  });

  // The picker compares the whole address, so even a query on its own page is refused.
  it("the picker shows its one page only", () => {
    const picker = new BrowserWindow();
    secureWindow(host, picker, true);
    const refused = (url: string) => isRefused(picker, "will-frame-navigate", { url, isMainFrame: true });
    expect(refused(`${ORIGIN}/capture-picker`)).toBe(false);
    expect(refused(`${ORIGIN}/capture-picker?a`)).toBe(true);
    expect(refused(`${ORIGIN}/home`)).toBe(true);
  });

  it("redirects stay inside the app, and web views are refused", () => {
    expect(isRefused(main, "will-redirect", { url: `${ORIGIN}/home` })).toBe(false);
    expect(isRefused(main, "will-redirect", { url: OWN_SITE })).toBe(true);
    expect(isRefused(main, "will-attach-webview", {})).toBe(true);
  });

  // The first navigation must not cause a load: reloading after the app's own page would never
  // come to rest.
  it("a window that was left blank gets its page back", () => {
    main.webContents.emit("did-navigate", {}, `${ORIGIN}/home`);
    expect(main.loadURL).not.toHaveBeenCalled();
    main.webContents.emit("did-navigate", {}, "about:blank");
    expect(main.loadURL).toHaveBeenCalledWith(ORIGIN);
  });

  it("a link that leaves the app opens in the browser", () => {
    isRefused(main, "will-frame-navigate", { url: OWN_SITE, isMainFrame: true });
    expect(shell.openExternal).toHaveBeenCalledWith(OWN_SITE);
    // The window-open handler is a registered function, not an event, so it is taken from the
    // mock's last call. It denies the new window in every case and hands the address to the
    // browser.
    const [openWindow] = vi.mocked(main.webContents.setWindowOpenHandler).mock.lastCall ?? [];
    const request = { url: `${OWN_SITE}/2` } as Electron.HandlerDetails;
    expect(openWindow?.(request)).toEqual({ action: "deny" });
    expect(shell.openExternal).toHaveBeenLastCalledWith(`${OWN_SITE}/2`);
  });
});

describe("the page's life", () => {
  const started = { url: `${ORIGIN}/home`, isMainFrame: true, isSameDocument: false };

  // The flag rendererGone starts as true to show that a new document clears it. The old page can
  // no longer answer, so forgetPage rejects the Discord sign-in, ends the capture choice with null
  // and then sends the new state.
  it("a new document counts as busy until it reports, and no longer waits for a screen to share or for Discord", () => {
    host.rendererGone = true;
    host.captureChoice = { sources: [], end: vi.fn() };
    const discord = { state: "s", resolve: vi.fn(), reject: vi.fn(), timer: setTimeout(() => {}) };
    host.browserSignIns.discord = discord;
    main.webContents.emit("did-start-navigation", started);
    expect(discord.reject).toHaveBeenCalledOnce();
    expect(host.browserSignIns.discord).toBeNull();
    expect(host.captureChoice.end).toHaveBeenCalledWith(null);
    expect([host.rendererBusy, host.rendererGone]).toEqual([true, false]);
    expect(main.webContents.send).toHaveBeenCalledWith(
      PUSHES.stateChanged,
      expect.objectContaining({ busy: true }),
    );
  });

  // Each change breaks one of the three conditions for a new document: it must be in the main
  // frame, not the same document, and local. A foreign address is about to be refused, so the
  // present page and its report stay valid.
  it.each([{ isSameDocument: true }, { isMainFrame: false }, { url: OWN_SITE }])(
    "the page stays, and so does its report, after %j",
    (change) => {
      main.webContents.emit("did-start-navigation", { ...started, ...change });
      expect(host.rendererBusy).toBe(false);
    },
  );

  // Busy stays true here, but forgetPage also clears rendererReported, so wouldInterrupt lets the
  // user quit unless a download is running.
  it("a dead page is known as dead", () => {
    main.webContents.emit("render-process-gone", {}, { reason: "crashed", exitCode: 1 });
    expect([host.rendererBusy, host.rendererGone]).toEqual([true, true]);
  });

  it("opens the waiting paths in order once the page can hear of them", () => {
    host.pendingNavigation.push("/home", "/later");
    // One true answer makes the page look unfinished at did-finish-load, so both paths stay queued
    // until did-stop-loading.
    vi.mocked(main.webContents.isLoadingMainFrame).mockReturnValueOnce(true);
    main.webContents.emit("did-finish-load");
    expect(host.pendingNavigation).toHaveLength(2);
    main.webContents.emit("did-stop-loading");
    expect(vi.mocked(main.webContents.send).mock.calls).toEqual([
      [PUSHES.navigate, "/home"],
      [PUSHES.navigate, "/later"],
    ]);
    expect(host.pendingNavigation).toEqual([]);
  });
});
