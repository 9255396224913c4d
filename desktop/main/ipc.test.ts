import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { app, type IpcMainInvokeEvent, ipcMain, session, type WebContents } from "electron";
import { beforeEach, expect, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { REQUESTS, type RequestChannel } from "../shared/channels";
import { testHost } from "../testing/host";
import type { Host } from "./host";
import { installIpc } from "./ipc";

const partition = session.fromPartition("ipc");
const PICKER = `${ORIGIN}/capture-picker`;

beforeEach(() => {
  vi.clearAllMocks();
});

function startHost(changes: Partial<Host> = {}): Host {
  const host = testHost(changes);
  installIpc(host, partition);
  return host;
}

/** Asks as the page of a window does; `frame` is the main frame unless given. */
async function ask(
  page: WebContents | undefined,
  channel: RequestChannel,
  argument?: unknown,
  frame?: object,
) {
  const handler = vi.mocked(ipcMain.handle).mock.calls.find(([name]) => name === channel)?.[1];
  const event = { sender: page, senderFrame: frame ?? page?.mainFrame } as IpcMainInvokeEvent;
  return handler?.(event, argument);
}

test("every channel has its handler", () => {
  startHost();
  const channels = vi.mocked(ipcMain.handle).mock.calls.map(([name]) => name);
  expect(channels).toEqual(Object.values(REQUESTS));
});

test("only the main frame of the main window's app page is answered", async () => {
  const host = startHost();
  const page = host.main?.webContents;
  await expect(ask(page, REQUESTS.state)).resolves.toMatchObject({ busy: false });
  const embedded = { url: `${ORIGIN}/home`, parent: page?.mainFrame };
  await expect(ask(page, REQUESTS.state, null, embedded)).rejects.toThrow("Untrusted IPC sender");
  await expect(ask(page, REQUESTS.captureSources)).rejects.toThrow("Untrusted IPC sender");
  await host.main?.loadURL("https://elsewhere.example/home");
  await expect(ask(page, REQUESTS.state)).rejects.toThrow("Untrusted IPC document");
  host.main = null;
  await expect(ask(page, REQUESTS.state)).rejects.toThrow("Untrusted IPC sender");
});

test("the capture picker is answered on its own channels only, and only on its own page", async () => {
  const picker = testHost().main;
  startHost({ picker });
  await picker?.loadURL(PICKER);
  await expect(ask(picker?.webContents, REQUESTS.captureSources)).resolves.toEqual([]);
  await expect(ask(picker?.webContents, REQUESTS.state)).rejects.toThrow("Untrusted IPC sender");
  await picker?.loadURL(`${PICKER}?x=1`);
  await expect(ask(picker?.webContents, REQUESTS.captureSources)).rejects.toThrow("Untrusted IPC document");
});

test("no screen is chosen any more once the page has nothing under way", async () => {
  const end = vi.fn();
  const page = startHost({ captureChoice: { sources: [], end } }).main?.webContents;
  await ask(page, REQUESTS.busy, true);
  expect(end).not.toHaveBeenCalled();
  await ask(page, REQUESTS.busy, false);
  expect(end).toHaveBeenCalledWith(null);
});

test("the page's busy report must be a boolean and is published", async () => {
  const host = startHost();
  const page = host.main?.webContents;
  await expect(ask(page, REQUESTS.busy, "true")).rejects.toThrow("Invalid operation state");
  expect(host.rendererBusy).toBe(false);
  await ask(page, REQUESTS.busy, true);
  expect(page?.send).toHaveBeenCalledWith("desktop:state-changed", expect.objectContaining({ busy: true }));
});

test("the cache is cleared once no download runs", async () => {
  const host = startHost({ downloads: 1 });
  const page = host.main?.webContents;
  vi.mocked(partition.getCacheSize).mockResolvedValueOnce(500).mockResolvedValueOnce(20);
  await expect(ask(page, REQUESTS.state)).resolves.toMatchObject({ cacheBytes: 500 });
  await expect(ask(page, REQUESTS.clearCache)).rejects.toThrow(
    "Finish calls and transfers before clearing temporary media.",
  );
  expect(partition.clearCache).not.toHaveBeenCalled();
  host.downloads = 0;
  await ask(page, REQUESTS.clearCache);
  expect(partition.clearCache).toHaveBeenCalled();
  expect(host.cacheBytes).toBe(20);
});

test("a cache that can't be measured doesn't keep the page from its state", async () => {
  const host = startHost({ cacheBytes: 7 });
  vi.mocked(partition.getCacheSize).mockRejectedValueOnce(new Error("net::ERR_FAILED"));
  await expect(ask(host.main?.webContents, REQUESTS.state)).resolves.toMatchObject({ cacheBytes: 7 });
});

test("a reset forgets the device answers", async () => {
  const host = startHost();
  await host.permissions.request(["microphone"], async () => true);
  const page = host.main?.webContents;
  await expect(ask(page, REQUESTS.state)).resolves.toMatchObject({ permissions: { microphone: true } });
  await expect(ask(page, REQUESTS.resetPermissions)).resolves.toMatchObject({ permissions: {} });
});

test("a reset that can't be saved fails, and the page still hears what is forgotten", async () => {
  const host = startHost();
  await host.permissions.request(["microphone"], async () => true);
  mkdirSync(join(host.userData, "device-permissions.json.tmp"));
  const page = host.main?.webContents;
  await expect(ask(page, REQUESTS.resetPermissions)).rejects.toThrow("EISDIR");
  expect(page?.send).toHaveBeenLastCalledWith(
    "desktop:state-changed",
    expect.objectContaining({ permissions: {} }),
  );
});

test("a preference is stored, answered and published", async () => {
  const host = startHost();
  const page = host.main?.webContents;
  await expect(ask(page, REQUESTS.preferences, { closeToTray: false })).resolves.toMatchObject({
    preferences: { closeToTray: false, cacheMB: 256 },
  });
  expect(page?.send).toHaveBeenCalledWith(
    "desktop:state-changed",
    expect.objectContaining({ preferences: host.preferences.value }),
  );
  await expect(ask(page, REQUESTS.preferences, { cacheMB: 1 })).rejects.toThrow("Invalid preference value");
});

test("a channel that can't change now refuses the whole patch", async () => {
  const refusal = "Finish the update check, download or verification before changing channels.";
  const updates = {
    state: { status: "downloading" },
    assertCanConfigure: () => {
      throw new Error(refusal);
    },
  } as unknown as Host["updates"];
  const host = startHost({ updates });
  const page = host.main?.webContents;
  const patch = { closeToTray: false, channel: "beta" };
  await expect(ask(page, REQUESTS.preferences, patch)).rejects.toThrow(refusal);
  expect(host.preferences.value.closeToTray).toBe(true);
  await ask(page, REQUESTS.preferences, { closeToTray: false, channel: "stable" });
  expect(host.preferences.value.closeToTray).toBe(false);
});

test.each([
  ["win32", 1],
  ["linux", 0],
] as const)("starting at login on %s sets %d login items", async (platform, items) => {
  vi.spyOn(process, "platform", "get").mockReturnValue(platform);
  vi.spyOn(app, "isPackaged", "get").mockReturnValue(true);
  const host = startHost();
  const { withoutEffect } = await ask(host.main?.webContents, REQUESTS.preferences, { startAtLogin: true });
  vi.restoreAllMocks();
  expect(withoutEffect.includes("startAtLogin")).toBe(items === 0);
  expect(host.preferences.value.startAtLogin).toBe(true);
  expect(app.setLoginItemSettings).toHaveBeenCalledTimes(items);
});
