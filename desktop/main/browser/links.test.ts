/*
 * Checks both directions of link traffic on a fake host: `external` sends addresses out to the
 * user's browser, and `deepLink` takes `vantro` addresses in. Tests that expect the question queue
 * the dialog's reply first, then read the calls recorded on `shell.openExternal` and on the host's
 * window.
 */
import { dialog, shell } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { ORIGIN } from "../../../contract/deployment";
import { PUSHES } from "../../shared/channels";
import { testHost } from "../../testing/host";
import { deepLink, external } from "./links";

// Call records and queued replies would otherwise carry over, and the checks for no call at all
// would see the former test's calls.
beforeEach(() => vi.resetAllMocks());

/**
 * `response` is an index into the dialog's buttons, 0 for Cancel and 1 for Open browser. It serves
 * one dialog, so it must be queued before `external` runs.
 */
const answer = (response: number) =>
  vi.mocked(dialog.showMessageBox).mockResolvedValueOnce({ response, checkboxChecked: false });

describe("external", () => {
  it("opens the service's own pages at once", async () => {
    await external(testHost(), "https://www.vantro.example/help");
    expect(shell.openExternal).toHaveBeenCalledWith("https://www.vantro.example/help");
    expect(dialog.showMessageBox).not.toHaveBeenCalled();
  });

  // The same address goes out twice. Without `testApi` it stays as it is; with it, path and query
  // move onto `apiOrigin`, so the port 9 address results.
  it("goes straight to a service on this machine with what the web deployment would pass on", async () => {
    const address = "https://app.vantro.example/v2/connections/sign-in/1?a=b";
    await external(testHost(), address);
    expect(shell.openExternal).toHaveBeenLastCalledWith(address);
    const { network } = testHost();
    const host = testHost({ testApi: true, network: { ...network, apiOrigin: "http://127.0.0.1:9" } });
    await external(host, address);
    expect(shell.openExternal).toHaveBeenLastCalledWith("http://127.0.0.1:9/v2/connections/sign-in/1?a=b");
  });

  // The service's name is only the beginning of this hostname. `external` compares whole
  // hostnames, so the address counts as foreign.
  it("asks before it opens a foreign page", async () => {
    const host = testHost();
    answer(0);
    await external(host, "https://vantro.example.evil.test/a");
    expect(shell.openExternal).not.toHaveBeenCalled();
    answer(1);
    await external(host, "https://vantro.example.evil.test/a");
    expect(shell.openExternal).toHaveBeenCalledWith("https://vantro.example.evil.test/a");
    expect(dialog.showMessageBox).toHaveBeenLastCalledWith(
      host.main,
      expect.objectContaining({
        message: "Open vantro.example.evil.test in your browser?",
        detail: "https://vantro.example.evil.test/a",
        buttons: ["Cancel", "Open browser"],
        defaultId: 0,
        cancelId: 0,
      }),
    );
  });

  // Only the query may differ from the app's `redirect_uri`. The refused rows differ in path, in
  // port and by a user name.
  it.each([
    ["http://localhost:3000/back?code=c", true],
    ["https://seeds.test:8443/back?code=c", true],
    ["http://localhost:3000/admin?code=c", false],
    ["http://localhost:3001/back", false],
    ["http://ada@localhost:3000/back", false],
  ])("leads from the sign-in to an app back to that app alone: %s", async (address, isOpened) => {
    const host = testHost();
    const app = address.startsWith("https:") ? "https://seeds.test:8443/back" : "http://localhost:3000/back";
    // `external` reads the window's current address to learn which app the sign-in leads back to,
    // so this page must be loaded first.
    await host.main?.loadURL(`${ORIGIN}/oauth/authorize?redirect_uri=${encodeURIComponent(app)}`);
    answer(1);
    const opening = external(host, address);
    await (isOpened ? opening : expect(opening).rejects.toThrow("Only valid HTTPS links"));
    expect(vi.mocked(shell.openExternal).mock.calls).toEqual(isOpened ? [[address]] : []);
  });

  // The second address is valid in itself; it is refused because the question needs a parent
  // window.
  it("refuses what is no plain web address, or has no window to ask from", async () => {
    const refusal = "Only valid HTTPS links can open outside Vantro.";
    await expect(external(testHost(), "file:///etc/passwd")).rejects.toThrow(refusal);
    await expect(external(testHost({ main: null }), "https://example.com")).rejects.toThrow(refusal);
    expect(shell.openExternal).not.toHaveBeenCalled();
  });
});

it("follows a page link and leaves no trace of a bad one", () => {
  const host = testHost();
  deepLink(host, "vantro://home/../settings");
  expect(host.main?.focus).not.toHaveBeenCalled();
  deepLink(host, "vantro://invite/abcd");
  expect(host.main?.webContents.send).toHaveBeenCalledWith(PUSHES.navigate, "/join/abcd");
  expect(host.main?.focus).toHaveBeenCalled();
});
