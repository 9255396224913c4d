import type { BrowserWindow } from "electron";
import type { Host } from "./host";

/** A page that dies again this soon after a reload stays dead until the user returns to the window. */
const STEADY_TIME = 60_000;

/** Reloads a page whose process has died: messages and calls must reach the user in a hidden window, too. */
export function reviveDeadPage(host: Host, window: BrowserWindow): void {
  let reloadedAt = Number.NEGATIVE_INFINITY;
  const reload = () => {
    if (window.isDestroyed() || !host.rendererGone) return;
    reloadedAt = performance.now();
    window.webContents.reload();
  };
  window.webContents.on("render-process-gone", () => {
    // Chromium refuses to navigate while it still tells its listeners about the dead process.
    if (performance.now() - reloadedAt >= STEADY_TIME) setImmediate(reload);
  });
  window.on("focus", reload);
}
