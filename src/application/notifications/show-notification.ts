/**
 * Shows a system notice: through the host, which places it and plays its sound, or through the browser. A click opens the
 * notice's page.
 */
import { cutText } from "../../../contract/text/cutting";
import { openPath } from "../navigation/pending-links";
import { activeServiceWorker } from "./service-worker";

const ICON = "/pipkin-192.png";
const BADGE = "/pipkin-badge-96.png";

/** For whoever turns them on or tries them on such a computer. */
export const NOTICES_IMPOSSIBLE =
  "This computer can't show notifications yet. Start Vantro on a desktop that shows them.";

export async function canShowNotices(): Promise<boolean> {
  const host = await window.vantroDesktop?.state();
  return !host?.withoutEffect.includes("notifications");
}

/** The host refuses anything longer. */
const LONGEST = { title: 200, body: 2000, tag: 300 };

export interface Notice {
  title: string;
  body: string;
  /** A newer notice of the same tag takes the place of the older one. */
  tag: string;
  /** The app's page behind it. */
  href: string | null;
  silent?: boolean;
  /** Stays until the user has answered it, where the system lets it. */
  requireInteraction?: boolean;
  /** The database of the account that it belongs to. */
  database?: string;
}

/** Never fails: nobody misses anything that isn't in the app as well. */
export function showNotification(notice: Notice): void {
  const { title, body, tag, href, silent = false, database } = notice;
  const host = window.vantroDesktop;
  if (!host) {
    void showInBrowser(notice).catch(() => {});
    return;
  }
  const delivered = {
    title: cutText(title, LONGEST.title),
    body: cutText(body, LONGEST.body),
    tag: cutText(database ? `${database}:${tag}` : tag, LONGEST.tag),
    href,
    account: database,
    silent,
  };
  host.notify(delivered).catch(() => {});
}

async function showInBrowser(notice: Notice): Promise<void> {
  const { title, body, tag, href, silent = false, requireInteraction = false, database } = notice;
  const shown = { body, silent, requireInteraction, icon: ICON };
  try {
    const worker = activeServiceWorker();
    if (!worker) throw new Error("No service worker is active");
    const data = { url: href ?? "/", database };
    // Newer than the types: a notice that takes another's place makes itself heard again.
    const renotify = { renotify: true };
    const fullTag = database ? `${database}:${tag}` : tag;
    await worker.showNotification(title, { ...shown, ...renotify, tag: fullTag, badge: BADGE, data });
  } catch {
    const notification = new Notification(title, { ...shown, tag });
    notification.onclick = () => {
      window.focus();
      if (href) openPath(href);
      notification.close();
    };
  }
}
