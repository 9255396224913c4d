/*
 * Runs the main window and the quit rules together against a mocked Electron, from the first
 * showing to the last close. The tests play Electron's part: they emit the events that a user, a
 * page or the system would cause, then look at the window, the host record and the mocked calls. A
 * helper opens a window whose page reports no call, and another asks to quit and tells whether
 * that was allowed. Mocks and app listeners outlive a single test, so they are reset before the
 * next one.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { app, type BrowserWindow, dialog, session, type Tray } from "electron";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { Notification, preventable } from "../testing/electron";
import { testHost } from "../testing/host";
import { navigate } from "./foreground";
import type { Host } from "./host";
import { handleNotifyRequest } from "./notices";
import { installQuitRules, quitWith } from "./quit";
import { makeWindow } from "./window";

const partition = session.fromPartition("window");
const tray = {} as Tray;

// The quit rules listen on the shared `app`. Without the removal, the host of an earlier test
// would still answer the next "before-quit".
beforeEach(() => {
  vi.clearAllMocks();
  app.removeAllListeners();
});

/**
 * Sets `rendererBusy` to false only after the window is made, so a close is held back by a call
 * only where a test sets it again.
 */
function openWindow(changes: Partial<Host> = {}) {
  const host = testHost({ main: null, ...changes });
  makeWindow(host, partition);
  if (!host.main) throw new Error("No main window");
  host.rendererBusy = false;
  return { host, window: host.main };
}

/**
 * Answers whether the quit may go on: the rules refuse it by preventing the event.
 */
function requestQuit(): boolean {
  const event = preventable();
  app.emit("before-quit", event);
  return !event.defaultPrevented;
}

test("the window appears once its page is ready, where and how it was left", () => {
  const host = testHost({ main: null });
  const bounds = { x: 100, y: 50, width: 1000, height: 700 };
  const file = join(host.userData, "window.json");
  writeFileSync(file, JSON.stringify({ bounds, maximized: true }));
  makeWindow(host, partition);
  const window = host.main;
  expect(window?.isVisible()).toBe(false);
  expect(window?.loadURL).toHaveBeenCalledWith(ORIGIN);
  window?.emit("ready-to-show");
  expect([window?.isVisible(), window?.isMaximized()]).toEqual([true, true]);

  // A minimised window no longer counts as maximised, so the saved `true` has to come from what
  // was remembered before.
  window?.minimize();
  window?.close();
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual({ bounds, maximized: true });
  expect(host.main).toBeNull();
});

test("a moved window is saved once it rests", () => {
  vi.useFakeTimers();
  const { host, window } = openWindow();
  const saved = () => {
    try {
      return JSON.parse(readFileSync(join(host.userData, "window.json"), "utf8"));
    } catch {
      return null;
    }
  };
  // The move starts a wait of 500 ms and the resize at 400 ms starts it anew. At 800 ms nothing is
  // written yet; at 900 ms the file is there.
  window.emit("move");
  vi.advanceTimersByTime(400);
  window.emit("resize");
  vi.advanceTimersByTime(400);
  expect(saved()).toBeNull();
  vi.advanceTimersByTime(100);
  expect(saved()).toEqual({ bounds: window.getNormalBounds(), maximized: false });
  vi.useRealTimers();
});

test("closing hides the window in the tray, even during a call", () => {
  const { host, window } = openWindow({ tray });
  // Hiding ends nothing in the page, so a call is no reason to ask here.
  host.rendererBusy = true;
  window.close();
  expect([host.main, window.isVisible()]).toEqual([window, false]);
  expect(dialog.showMessageBox).not.toHaveBeenCalled();
});

test("without a tray to hide in, closing waits for the end of a call", () => {
  const { host, window } = openWindow();
  host.rendererBusy = true;
  // Two attempts to close must bring up one message, not a second on top of it.
  window.close();
  window.close();
  expect(host.main).toBe(window);
  expect(dialog.showMessageBox).toHaveBeenCalledExactlyOnceWith(window, {
    type: "info",
    message: "Finish your call, screen sharing and transfers before quitting Vantro.",
    buttons: ["Keep Vantro open"],
  });
  host.rendererBusy = false;
  window.close();
  expect(host.main).toBeNull();
});

test("quitting waits for a download and then closes the window for good", () => {
  const { host, window } = openWindow({ tray, downloads: 1 });
  installQuitRules(host);
  expect(requestQuit()).toBe(false);
  expect(dialog.showMessageBox).toHaveBeenCalledWith(
    window,
    expect.objectContaining({ message: "Finish calls and transfers before quitting." }),
  );
  host.downloads = 0;
  expect(requestQuit()).toBe(true);
  // The same close would only hide the window in the tray if the allowed quit had not set
  // `quitting`.
  window.close();
  expect(host.main).toBeNull();
});

test("a page that has never said anything holds nobody back", () => {
  const { host, window } = openWindow();
  window.webContents.emit("did-start-navigation", { url: ORIGIN, isMainFrame: true, isSameDocument: false });
  // The navigation marks the page as busy, yet the close goes through: the flag alone doesn't hold
  // a window.
  expect(host.rendererBusy).toBe(true);
  window.close();
  expect(host.main).toBeNull();
});

describe("a page that asks to stay", () => {
  /** As Electron does after a close that nobody has prevented; answers whether the page stays. */
  function askToUnload(window: BrowserWindow): boolean {
    const event = preventable();
    window.webContents.emit("will-prevent-unload", event);
    // Preventing this event overrules the page and lets it unload, so an event left alone means
    // that the page stays.
    return !event.defaultPrevented;
  }

  // The first value is the index of the button pressed: 0 stays, 1 leaves.
  test.each([
    [0, true],
    [1, false],
  ])("lets the user decide: button %i keeps the window: %s", async (response, stays) => {
    const { host, window } = openWindow();
    installQuitRules(host);
    expect(requestQuit()).toBe(true);
    // Electron itself would now ask the page before it closes the window.
    window.emit("close", preventable());
    vi.mocked(dialog.showMessageBox).mockResolvedValueOnce({ response, checkboxChecked: false });
    // The event needs its answer at once, before the user can give one. So the page stays in both
    // cases and the quit is called off for now.
    expect(askToUnload(window)).toBe(true);
    expect(host.quitting).toBe(false);
    // Lets the promise of the message box settle; with button 1 the window is then gone and the
    // quit is on again.
    await new Promise(setImmediate);
    expect([host.main === window, host.quitting]).toEqual([stays, !stays]);
  });

  // No close came first, so the request belongs to a navigation and is overruled without a
  // question.
  test("may still go to another document", () => {
    const { window } = openWindow();
    expect(askToUnload(window)).toBe(false);
    expect(dialog.showMessageBox).not.toHaveBeenCalled();
  });

  test("keeps the last step of a quit from being done", async () => {
    const { host, window } = openWindow();
    installQuitRules(host);
    const install = vi.fn();
    // The last step of a quit hangs on "will-quit", which Electron emits after the windows have
    // closed.
    const windowsClosed = () => app.emit("will-quit", preventable());
    quitWith(host, install);
    window.emit("close", preventable());
    askToUnload(window);
    // The page's wish to stay has dropped the step, so even a later "will-quit" must not start it.
    windowsClosed();
    expect(install).not.toHaveBeenCalled();

    // This time no page objects. The second "will-quit" shows that the step is forgotten once
    // done.
    quitWith(host, install);
    windowsClosed();
    windowsClosed();
    expect(install).toHaveBeenCalledOnce();
  });
});

test("a dead page holds nobody back, a download does", () => {
  const { host, window } = openWindow();
  installQuitRules(host);
  window.webContents.emit("render-process-gone", {}, { reason: "crashed" });
  expect(host.rendererBusy).toBe(true);
  // The crash leaves `rendererBusy` true, but it is the download that refuses this quit: with the
  // count back at 0, the window closes.
  host.downloads = 1;
  expect(requestQuit()).toBe(false);
  host.downloads = 0;
  window.close();
  expect(host.main).toBeNull();
  expect(requestQuit()).toBe(true);
});

test("a page that hangs keeps its window open until the user closes it", () => {
  const { window } = openWindow();
  window.emit("unresponsive");
  expect(window.isDestroyed()).toBe(false);
  // Emitted by hand because `close()` would take the window away, while a hanging page leaves it
  // open with the close undecided.
  window.emit("close", preventable());
  window.emit("unresponsive");
  expect(window.isDestroyed()).toBe(true);
});

test("a waiting update takes the quit over", () => {
  const installOnSafeExit = vi.fn(() => true);
  const { host } = openWindow();
  host.updates = { installOnSafeExit, state: { status: "downloaded" } } as unknown as Host["updates"];
  installQuitRules(host);
  expect(requestQuit()).toBe(false);
  expect(host.quitting).toBe(false);
  // The install quits the app itself, and that quit must pass instead of being handed to the
  // update again.
  host.quitting = true;
  expect(requestQuit()).toBe(true);
});

test("a dead page is loaded again: at once, then after a while, and whenever the user returns to it", () => {
  vi.useFakeTimers();
  // Restores the real clock even when an expectation fails halfway.
  onTestFinished(() => void vi.useRealTimers());
  const { window } = openWindow();
  const page = window.webContents;
  const die = () => page.emit("render-process-gone", {}, { reason: "crashed" });
  die();
  vi.advanceTimersByTime(1);
  expect(page.reload).toHaveBeenCalledTimes(1);
  // The second death has to wait 10,000 ms: nothing happens after 9,000, and the reload comes with
  // the last 1,000. Focus then reloads without any timer.
  die();
  vi.advanceTimersByTime(9_000);
  expect(page.reload).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1_000);
  expect(page.reload).toHaveBeenCalledTimes(2);
  window.emit("focus");
  expect(page.reload).toHaveBeenCalledTimes(3);
});

test("a notice that is clicked while the page loads opens its place, in its account, once a page can", () => {
  const { host, window } = openWindow();
  const page = window.webContents;
  const href = "/home/c/abc";
  handleNotifyRequest(host, { title: "Ada", body: "Hello", tag: "a", href, account: "vantro & sons" });
  vi.mocked(page.isLoadingMainFrame).mockReturnValueOnce(true);
  Notification.shown.at(-1)?.emit("click");
  // Neither target may be sent before "did-finish-load", which then empties the queue.
  navigate(host, "/elsewhere");
  expect(page.send).not.toHaveBeenCalledWith("desktop:navigate", expect.anything());
  page.emit("did-finish-load");
  // The account is percent-encoded; a bare "&" in it would end the query parameter early.
  expect(page.send).toHaveBeenCalledWith("desktop:navigate", `${href}?account=vantro%20%26%20sons`);
  expect(host.pendingNavigation).toEqual([]);
});
