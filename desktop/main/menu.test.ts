/*
 * Builds the menu on a test host and runs a click handler handed to Electron, to pin down what
 * happens when an update check is refused and when no tray can be made.
 */
import { Menu, type MenuItemConstructorOptions, nativeImage } from "electron";
import { expect, test, vi } from "vitest";
import { testHost } from "../testing/host";
import type { Host } from "./host";
import { menu } from "./menu";

test("a refused update check still opens the settings, which say why", async () => {
  const action = vi.fn().mockRejectedValue(new Error("Updates are off"));
  const host = testHost({ updates: { action } as unknown as Host["updates"] });
  menu(host);
  // `menu` builds the application menu before the tray's, so the first call holds it; without any
  // call, the default gives an empty template.
  const [[template] = [[]]] = vi.mocked(Menu.buildFromTemplate).mock.calls;
  const items = template.flatMap(({ submenu }) => submenu as MenuItemConstructorOptions[]);
  const item = items.find(({ label }) => label === "Check for updates");
  item?.click?.({} as Electron.MenuItem, undefined, {} as Electron.KeyboardEvent);
  expect(action).toHaveBeenCalledWith("check");
  expect(host.main?.focus).toHaveBeenCalled();
  expect(host.main?.webContents.send).toHaveBeenCalledWith("desktop:settings", undefined);
});

test("a desktop without a tray gets none", () => {
  // Loading the icon is the first step of `makeTray`, so this error ends in its `catch`.
  vi.mocked(nativeImage.createFromPath).mockImplementationOnce(() => {
    throw new Error("No tray");
  });
  const host = testHost();
  menu(host);
  expect(host.tray).toBeNull();
});
