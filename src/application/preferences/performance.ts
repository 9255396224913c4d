/** Whether this computer is to be spared what costs much to draw. The host decides; the stylesheets follow the root. */
import type { DesktopState } from "../../../desktop/shared/bridge";
import { Listeners } from "../state/listeners";

const listeners = new Listeners();

export const subscribePerformance = listeners.subscribe;

export function setPerformanceMode(mode: DesktopState["profile"]["mode"]): void {
  document.documentElement.dataset.performance = mode;
  listeners.tell();
}

export function isEconomical(): boolean {
  return document.documentElement.dataset.performance === "economy";
}
