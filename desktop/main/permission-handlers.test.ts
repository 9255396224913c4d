/*
 * Lets `permissions` install its handlers on a mocked session, takes them back from the mocks and
 * calls them with chosen pages, frames and origins. A check is answered at once from what is
 * already known, while a request may first put a question to the user. Tests that expect a
 * question therefore queue the reply with `answer` before they send the request, and then check
 * what was remembered.
 */
import { BrowserWindow, dialog, session } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { ORIGIN, VIDEO_EMBED_ORIGIN } from "../../contract/deployment";
import { testHost } from "../testing/host";
import type { Host } from "./host";
import { permissions } from "./permission-handlers";

const partition = session.fromPartition("permissions");

// The partition and the dialog are shared by the tests, so old calls must go before a test can
// claim that no question was asked.
beforeEach(() => vi.clearAllMocks());

/** Calls the installed handlers with the arguments that Electron passes. */
function install(host: Host) {
  permissions(host, partition);
  // Each `install` sets new handlers on the same partition; the last call holds those bound to
  // this host.
  const [checkHandler] = vi.mocked(partition.setPermissionCheckHandler).mock.lastCall ?? [];
  const [requestHandler] = vi.mocked(partition.setPermissionRequestHandler).mock.lastCall ?? [];
  if (!checkHandler || !requestHandler || !host.main) throw new Error("No handlers were installed");
  const page = host.main.webContents;
  type Permission = Parameters<typeof checkHandler>[1] & Parameters<typeof requestHandler>[1];
  return {
    // The defaults describe a rightful asker: the main window's page, its main frame and the app's
    // origin. Passing undefined for `asker` selects that page, while null means that Electron
    // names none.
    check: (
      permission: string,
      details = {},
      asker: Electron.WebContents | null = page,
      origin = `${ORIGIN}/`,
    ) => checkHandler(asker, permission as Permission, origin, { isMainFrame: true, ...details }),
    // Resolves with whatever the handler passes to its callback; a handler that never answers lets
    // the test time out.
    request: (permission: string, details = {}, asker = page) =>
      new Promise<boolean>((resolve) => {
        const all = { isMainFrame: true, requestingUrl: `${ORIGIN}/home`, ...details };
        requestHandler(asker, permission as Permission, resolve, all);
      }),
  };
}

/**
 * The response is the index of the button: 0 for "Do not allow", 1 for "Allow". It serves one
 * question only.
 */
const answer = (response: number) =>
  vi.mocked(dialog.showMessageBox).mockResolvedValueOnce({ response, checkboxChecked: false });

describe("without a question", () => {
  // The refusals have two causes: the local network has a standing answer that is false here,
  // while the clipboard and the location have none and map to no device, and a request for no
  // device is refused unasked.
  it.each([
    ["notifications", true],
    ["display-capture", true],
    ["clipboard-sanitized-write", true],
    ["fullscreen", true],
    ["clipboard-read", false],
    ["geolocation", false],
    ["local-network-access", false],
  ])("%s is allowed: %s", async (permission, allowed) => {
    const { check, request } = install(testHost());
    expect(check(permission)).toBe(allowed);
    expect(await request(permission)).toBe(allowed);
    expect(dialog.showMessageBox).not.toHaveBeenCalled();
  });

  it("notices follow the preference, also when Electron names no page", async () => {
    const host = testHost();
    const { check, request } = install(host);
    // With no page to compare, the origin decides, and the frame doesn't matter.
    expect(check("notifications", { isMainFrame: false }, null)).toBe(true);
    expect(check("notifications", { isMainFrame: false }, null, "https://example.com/")).toBe(false);
    host.preferences.patch({ notifications: false });
    expect(check("notifications", {}, null)).toBe(false);
    expect(await request("notifications")).toBe(false);
  });

  it("the local network is open to a run against a service on this machine", async () => {
    const { check, request } = install(testHost({ testApi: true }));
    expect(check("loopback-network")).toBe(true);
    expect(await request("local-network")).toBe(true);
  });
});

it("only the main window's app page gets anything", async () => {
  const host = testHost();
  const { check, request } = install(host);
  const stranger = new BrowserWindow().webContents;
  expect(check("fullscreen", {}, stranger)).toBe(false);
  // A missing page is accepted for notices only.
  expect(check("fullscreen", {}, null)).toBe(false);
  expect(check("clipboard-sanitized-write", { isMainFrame: false })).toBe(false);
  expect(check("display-capture", {}, undefined, "https://example.com/")).toBe(false);
  expect(await request("fullscreen", {}, stranger)).toBe(false);
  expect(await request("clipboard-sanitized-write", { isMainFrame: false })).toBe(false);
  // The origin alone is not enough: the main window now shows a page that doesn't count as the
  // app's, so both handlers refuse before they look at the permission.
  await host.main?.loadURL(`${ORIGIN}/capture-picker`);
  expect(check("display-capture")).toBe(false);
  expect(await request("display-capture")).toBe(false);
});

it("a video player in the page may fill the screen", async () => {
  const { check, request } = install(testHost());
  const frame = { isMainFrame: false };
  // Full screen is decided before the origin and the frame are looked at; any later and the player
  // would be refused.
  expect(check("fullscreen", frame, undefined, VIDEO_EMBED_ORIGIN)).toBe(true);
  expect(await request("fullscreen", frame)).toBe(true);
});

describe("devices", () => {
  it("asks for all that a call needs, and answers checks from what is remembered", async () => {
    const host = testHost();
    const { check, request } = install(host);
    // A device without an answer counts as refused in a check, which never asks.
    expect(check("media", { mediaType: "audio" })).toBe(false);
    answer(1);
    expect(await request("media", { mediaTypes: ["audio"] })).toBe(true);
    answer(0);
    // The microphone is already granted, so only the camera is open and only the camera is stored
    // as refused. The question still names both, because its text comes from the whole request.
    expect(await request("media", { mediaTypes: ["audio", "video"] })).toBe(false);
    expect(dialog.showMessageBox).toHaveBeenLastCalledWith(
      host.main,
      expect.objectContaining({
        message: "Allow Vantro to use your microphone and camera?",
        buttons: ["Do not allow", "Allow"],
        defaultId: 0,
        cancelId: 0,
      }),
    );
    expect(check("media", { mediaType: "audio" })).toBe(true);
    expect(check("media", { mediaType: "video" })).toBe(false);
    // An unknown type maps to no device, and without a device the check fails.
    expect(check("media", { mediaType: "unknown" })).toBe(false);
  });

  it("the choice of speakers is a device of its own", async () => {
    const { check, request } = install(testHost());
    answer(1);
    expect(await request("speaker-selection")).toBe(true);
    expect(check("speaker-selection")).toBe(true);
    // An audio check looks up the microphone, which the answer about speakers leaves open.
    expect(check("media", { mediaType: "audio" })).toBe(false);
  });
});
