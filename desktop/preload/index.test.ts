/*
 * Plays the host towards the page's bridge: pushes are emitted on a mocked `ipcRenderer`, and the
 * tests check what reaches the callbacks. The import runs the preload code once, so the tests
 * share one bridge with its listeners and its queue.
 */
import { contextBridge, ipcRenderer } from "electron";
import { expect, test, vi } from "vitest";
import type { VantroDesktop } from "../shared/bridge";
import "./index";

/**
 * The second argument of `exposeInMainWorld` is the object that the page gets.
 */
const bridge: VantroDesktop = vi.mocked(contextBridge.exposeInMainWorld).mock.lastCall?.[1];
const navigateTo = (target: string) => ipcRenderer.emit("desktop:navigate", {}, target);

test("the first listener gets the last ten early targets, later ones only what follows", () => {
  // Twelve targets meet a limit of ten, so 1 and 2 are dropped. The first listener empties the
  // queue, which leaves nothing for the second.
  for (let index = 1; index <= 12; index += 1) navigateTo(`/m/${index}`);
  const first = vi.fn();
  const second = vi.fn();
  const stopFirst = bridge.onNavigate(first);
  const stopSecond = bridge.onNavigate(second);
  expect(first.mock.calls.flat()).toEqual([3, 4, 5, 6, 7, 8, 9, 10, 11, 12].map((index) => `/m/${index}`));
  navigateTo("/home");
  expect(first).toHaveBeenLastCalledWith("/home");
  expect(second.mock.calls).toEqual([["/home"]]);

  stopFirst();
  stopSecond();
  // With both listeners gone, targets are queued again.
  navigateTo("/later");
  const third = vi.fn();
  bridge.onNavigate(third);
  expect(third.mock.calls).toEqual([["/later"]]);
});

test("listeners get the pushed value alone, until they stop", () => {
  const onState = vi.fn();
  const stop = bridge.onState(onState);
  ipcRenderer.emit("desktop:state-changed", { sender: {} }, { busy: true });
  stop();
  ipcRenderer.emit("desktop:state-changed", { sender: {} }, { busy: false });
  expect(onState.mock.calls).toEqual([[{ busy: true }]]);
});

test("a refusal arrives in the host's own words", async () => {
  vi.mocked(ipcRenderer.invoke).mockRejectedValueOnce(
    new Error("Error invoking remote method 'desktop:busy': Error: Invalid operation state"),
  );
  await expect(bridge.setBusy(true)).rejects.toThrow(new Error("Invalid operation state"));
});
