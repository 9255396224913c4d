/** The rules for leaving the app: nobody loses a call, a transfer or unsaved words by closing it. */
import { app, type BrowserWindow, dialog, type MessageBoxOptions } from "electron";
import { show } from "./foreground";
import { busy, type Host } from "./host";

/** Whether leaving now would cut something off. A page that never started, or has died, is in the middle of nothing. */
export function wouldInterrupt(host: Host): boolean {
  return host.downloads > 0 || (host.rendererReported && busy(host));
}

/** Says why the app stays open; nobody waits for the answer. */
export function explainStaying(window: BrowserWindow, message: string): void {
  void ask(window, { type: "info", message, buttons: ["Keep Vantro open"] });
}

/** The page has asked to stay, so the window is still open: the user decides. */
export async function confirmLeaving(host: Host, window: BrowserWindow): Promise<void> {
  const { quitting, lastStep } = host;
  host.quitting = false;
  host.lastStep = null;
  show(host);
  const response = await ask(window, {
    type: "question",
    message: "Close Vantro now?",
    detail: "Something on this page has not been saved, and you may not be able to get it back.",
    buttons: ["Keep Vantro open", "Close anyway"],
    defaultId: 0,
    cancelId: 0,
    noLink: true,
  });
  if (response !== 1) return;
  Object.assign(host, { quitting, lastStep });
  window.destroy();
}

const asking = new WeakSet<BrowserWindow>();

/** One box at a time, however often the user tries to leave. Null for those that weren't shown. */
export async function ask(window: BrowserWindow, options: MessageBoxOptions): Promise<number | null> {
  if (asking.has(window)) return null;
  asking.add(window);
  try {
    return (await dialog.showMessageBox(window, options)).response;
  } catch (error) {
    console.error("The reason for staying open could not be shown:", error);
    return null;
  } finally {
    asking.delete(window);
  }
}

/** Quits past the host's own rules, and does this once every window has closed: a page may still ask to stay. */
export function quitWith(host: Host, lastStep: () => void): void {
  host.lastStep = lastStep;
  host.quitting = true;
  app.quit();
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
  app.on("will-quit", (event) => {
    const { lastStep } = host;
    if (!lastStep) return;
    event.preventDefault();
    host.lastStep = null;
    host.quitting = false;
    lastStep();
  });
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin" || host.quitting) app.quit();
  });
}
