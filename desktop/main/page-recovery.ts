import type { BrowserWindow } from "electron";
import type { Host } from "./host";

/** A page that dies again and again must not keep the computer busy. */
const BETWEEN_RELOADS = 10_000;

/** Reloads a page whose process has died: messages and calls must reach the user in a hidden window, too. */
export function reviveDeadPage(host: Host, window: BrowserWindow): void {
  let reloadedAt = Number.NEGATIVE_INFINITY;
  const reload = () => {
    if (window.isDestroyed() || !host.rendererGone) return;
    reloadedAt = performance.now();
    window.webContents.reload();
  };
  window.webContents.on("render-process-gone", () => {
    // Never at once: Chromium refuses to navigate while it still tells its listeners about the dead process.
    setTimeout(reload, Math.max(0, reloadedAt + BETWEEN_RELOADS - performance.now()));
  });
  window.on("focus", reload);
}
