/** Shows a system notice through the host, which places it, plays its sound and opens its page on a click. */

export interface Notice {
  title: string;
  body: string;
  /** A newer notice of the same tag takes the place of the older one. */
  tag: string;
  /** The app's page behind it. */
  href: string | null;
  silent?: boolean;
  /** The database of the account that it belongs to. */
  database?: string;
}

/** Never fails: nobody misses anything that isn't in the app as well. */
export function showNotification({ title, body, tag, href, silent = false, database }: Notice): void {
  const delivered = { title, body, tag: database ? `${database}:${tag}` : tag, href, silent };
  window.vantroDesktop?.notify(delivered).catch(() => {});
}
