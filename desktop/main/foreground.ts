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

/** While no page can listen, the path waits in `pendingNavigation` until one has loaded. */
export function navigate(host: Host, page: string, account?: string): void {
  if (!isAppPath(page)) return;
  const path = account === undefined ? page : `${page}?account=${encodeURIComponent(account)}`;
  const listening = host.main && !host.rendererGone && !host.main.webContents.isLoadingMainFrame();
  if (listening) push(host, PUSHES.navigate, path);
  else host.pendingNavigation.push(path);
  show(host);
}
