/*
 * Covers both halves of the link scheme with a mocked Electron `app`: `registerScheme` is judged
 * by its calls and by the flag it leaves on the host, `receiveLinks` by what reaches the main
 * window.
 */
import { app } from "electron";
import { beforeEach, expect, test, vi } from "vitest";
import { preventable } from "../../testing/electron";
import { testHost } from "../../testing/host";
import { receiveLinks, registerScheme } from "./app-scheme";

beforeEach(() => {
  vi.resetAllMocks();
});

test.each([
  ["a refusal of the system", false, [], [["vantro"]], false],
  ["an app that is the handler already", false, [true, true], [], true],
  ["a test build for updates", true, [true], [], false],
])("registration: %s", (_case, updateLab, answers, registrations, registered) => {
  vi.spyOn(app, "isPackaged", "get").mockReturnValue(true);
  // Queued answers are used up in order: the check before registering, then the one whose result
  // is recorded. The update build returns before either, so its queued `true` must not show up in
  // the flag.
  for (const answer of answers) vi.mocked(app.isDefaultProtocolClient).mockReturnValueOnce(answer);
  const host = testHost({ build: { ...testHost().build, updateLab } });
  registerScheme(host);
  expect(host.protocolRegistered).toBe(registered);
  expect(vi.mocked(app.setAsDefaultProtocolClient).mock.calls).toEqual(registrations);
});

test("a link that arrives during the start is opened after it", async () => {
  const host = testHost();
  let finish = () => {};
  receiveLinks(host, new Promise((resolve) => (finish = resolve)));
  const event = preventable();
  app.emit("open-url", event, "vantro://later");
  expect(event.defaultPrevented).toBe(true);
  expect(host.main?.webContents.send).not.toHaveBeenCalled();
  finish();
  // The link is opened in a `then` callback, so nothing has been sent yet when `finish` returns.
  await vi.waitFor(() =>
    expect(host.main?.webContents.send).toHaveBeenCalledWith("desktop:navigate", "/later"),
  );
});
