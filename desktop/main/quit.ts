/** The rules for leaving the app: nobody loses a call or a transfer by closing it. */

import { app, type BrowserWindow, dialog } from "electron";
import { show } from "./foreground";
import { busy, type Host } from "./host";

/** Whether leaving now would cut something off. A page that has died took its calls with it and can't say so. */
export function wouldInterrupt(host: Host): boolean {
  return host.rendererGone ? host.downloads > 0 : busy(host);
}

const explaining = new WeakSet<BrowserWindow>();

/** Says why the app stays open, once however often the user tries; nobody waits for the answer. */
export function explainStaying(window: BrowserWindow, message: string): void {
  if (explaining.has(window)) return;
  explaining.add(window);
  dialog
    .showMessageBox(window, { type: "info", message, buttons: ["Keep Vantro open"] })
    .catch((error) => console.error("The reason for staying open could not be shown:", error))
    .finally(() => explaining.delete(window));
}

export function installQuitRules(host: Host): void {
  app.on("before-quit", (event) => {
    if (host.quitting) return;
    if (host.main && wouldInterrupt(host)) {
      event.preventDefault();
      show(host);
      explainStaying(host.main, "Finish calls and transfers before quitting.");
    } else if (host.updates?.installOnSafeExit()) {
      event.preventDefault();
    } else {
      host.quitting = true;
    }
  });
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin") app.quit();
  });
}
