/**
 * A browser offers once to install the app. The offer is kept instead of shown, so that the user can take it when they
 * want to. The desktop app gets none.
 */
import { useSyncExternalStore } from "react";
import { Listeners } from "../state/listeners";

/** Newer than the types. */
interface InstallPromptEvent extends Event {
  prompt(): Promise<void>;
  userChoice: Promise<{ outcome: "accepted" | "dismissed" }>;
}

export type InstallState = "installed" | "available" | "ios" | "unavailable";

let offer: InstallPromptEvent | null = null;
let isInstalled = false;
const listeners = new Listeners();

/** Before the browser makes its offer, which it does soon after the page has loaded. */
export function listenForInstallPrompt(): void {
  window.addEventListener("beforeinstallprompt", (event) => {
    event.preventDefault();
    offer = event as InstallPromptEvent;
    listeners.tell();
  });
  window.addEventListener("appinstalled", () => {
    isInstalled = true;
    offer = null;
    listeners.tell();
  });
}

/** Whether the page runs in a window of its own, opened from the home screen or the list of programs. */
export function isStandalone(): boolean {
  const isAppleStandalone = "standalone" in navigator && navigator.standalone === true;
  return isAppleStandalone || window.matchMedia("(display-mode: standalone)").matches;
}

export function installState(): InstallState {
  if (isInstalled || isStandalone()) return "installed";
  if (offer) return "available";
  const { userAgent, maxTouchPoints } = navigator;
  const isApple = /iPhone|iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1);
  return isApple ? "ios" : "unavailable";
}

/** Answers whether the user has accepted. An offer can be shown only once. */
export async function promptInstall(): Promise<boolean> {
  if (!offer) return false;
  const shown = offer;
  offer = null;
  listeners.tell();
  await shown.prompt();
  const { outcome } = await shown.userChoice;
  return outcome === "accepted";
}

export function useInstallState(): InstallState {
  return useSyncExternalStore(listeners.subscribe, installState);
}
