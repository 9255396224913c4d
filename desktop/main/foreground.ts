/** Brings the main window forward and takes its page to a place in the app. */
import { PUSHES } from "../shared/channels";
import { isAppPath } from "../shared/policy";
import { type Host, push } from "./host";

export function show({ main }: Host): void {
  if (!main || main.isDestroyed()) return;
  if (main.isMinimized()) main.restore();
  main.show();
  main.focus();
}

export function navigate(host: Host, page: string, account?: string): void {
  if (!isAppPath(page)) return;
  openTarget(host, account === undefined ? page : `${page}?account=${encodeURIComponent(account)}`);
}

/** While no page can listen, the target waits in `pendingNavigation` until one has loaded. */
export function openTarget(host: Host, target: string): void {
  const listening = host.main && !host.rendererGone && !host.main.webContents.isLoadingMainFrame();
  if (listening) push(host, PUSHES.navigate, target);
  else host.pendingNavigation.push(target);
  show(host);
}
