import { beforeEach, expect, test, vi } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { PUSHES, REQUESTS } from "../shared/channels";
import { preventable } from "../testing/electron";
import { temporaryFolder } from "../testing/files";
import { testHost } from "../testing/host";

const PACKAGE = { "dist/renderer/asset-manifest.json": "[]" };

beforeEach(() => {
  vi.resetModules();
});

/** Runs the program on a package; every start has an Electron of its own. */
async function start({
  files = PACKAGE,
  isFirst = true,
}: {
  files?: Record<string, string>;
  isFirst?: boolean;
}) {
  const { build, network } = testHost();
  const electron = await import("electron");
  const { app, session, BrowserWindow } = electron;
  const packaged = {
    "dist/build-info.json": JSON.stringify(build),
    "dist/runtime-config.json": JSON.stringify(network),
  };
  vi.mocked(app.getAppPath).mockReturnValue(temporaryFolder({ ...packaged, ...files }));
  vi.mocked(app.getPath).mockReturnValue(temporaryFolder());
  vi.mocked(app.requestSingleInstanceLock).mockReturnValue(isFirst);
  const partition = session.fromPartition("persist:vantro-desktop");
  vi.mocked(partition.fetch).mockImplementation(async (address) =>
    address === `${ORIGIN}/desktop-bridge.json` ? Response.json({ version: 1 }) : new Response(),
  );
  await import("./main");
  const settled = () => app.listenerCount("activate") + vi.mocked(app.quit).mock.calls.length;
  await vi.waitFor(() => expect(settled()).toBe(1));
  return { ...electron, partition, window: BrowserWindow.getAllWindows()[0] };
}

test("the first instance opens the app and what later starts ask for", async () => {
  const { app, window, powerMonitor } = await start({});
  expect(window?.loadURL).toHaveBeenCalledWith(ORIGIN);
  expect(app.commandLine.appendSwitch).toHaveBeenCalledWith("disk-cache-size", "268435456");
  const send = vi.mocked(window?.webContents.send);
  await vi.waitFor(() =>
    expect(send).toHaveBeenLastCalledWith(
      PUSHES.stateChanged,
      expect.objectContaining({ browserHandoff: true }),
    ),
  );

  app.emit("second-instance", {}, ["vantro", "--flag", "vantro://invite/abcd", "vantro://nowhere"]);
  await vi.waitFor(() => expect(send).toHaveBeenLastCalledWith(PUSHES.navigate, "/join/abcd"));
  expect(window?.focus).toHaveBeenCalled();
  powerMonitor.emit("resume");
  expect(send).toHaveBeenLastCalledWith(PUSHES.navigate, "__resume");
});

test("the window is there while the system asks for the keyring's password, and a sign-in waits for it", async () => {
  const { safeStorage, ipcMain } = await import("electron");
  let unlock = (_: boolean) => {};
  vi.mocked(safeStorage.isAsyncEncryptionAvailable).mockReturnValue(new Promise((done) => (unlock = done)));
  const { window } = await start({});
  expect(window?.loadURL).toHaveBeenCalledWith(ORIGIN);

  const [, resume] =
    vi.mocked(ipcMain.handle).mock.calls.find(([name]) => name === REQUESTS.resumeSocial) ?? [];
  const sender = window?.webContents;
  Object.assign(sender?.mainFrame ?? {}, { url: `${ORIGIN}/` });
  const answered = vi.fn();
  void Promise.resolve(resume?.({ sender, senderFrame: sender?.mainFrame } as never)).then(answered);
  await new Promise((done) => setTimeout(done, 20));
  expect(answered).not.toHaveBeenCalled();
  unlock(true);
  await vi.waitFor(() => expect(answered).toHaveBeenCalledWith(null));
});

test("a later start opens the window again when the app runs without one", async () => {
  const { app, window, BrowserWindow } = await start({});
  window?.destroy();
  app.emit("second-instance", {}, ["vantro"]);
  expect(BrowserWindow.getAllWindows()).toHaveLength(1);
  expect(BrowserWindow.getAllWindows()[0]?.loadURL).toHaveBeenCalledWith(ORIGIN);
});

test("a second instance opens no window", async () => {
  const { app, window } = await start({ isFirst: false });
  expect(app.quit).toHaveBeenCalled();
  expect(window).toBeUndefined();
});

test("a broken package is reported, and the app quits", async () => {
  const logged = vi.spyOn(console, "error").mockReturnValue();
  const { app, dialog, window } = await start({ files: {} });
  expect(dialog.showErrorBox).toHaveBeenCalledWith(
    "Vantro could not start",
    "The local application bundle could not be opened. Reinstall Vantro or contact support.",
  );
  expect(window).toBeUndefined();
  expect(process.exitCode).toBe(1);
  process.exitCode = undefined;
  const quit = preventable();
  app.emit("before-quit", quit);
  expect(quit.defaultPrevented).toBe(false);
  logged.mockRestore();
});
