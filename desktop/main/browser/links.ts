/** Links across the app's border: out to the user's browser, and in through the `vantro` scheme. */
import { dialog, shell } from "electron";
import { ORIGIN, OWN_WEB_HOSTS } from "../../../contract/deployment";
import { addressBack, externalUrl, parseDeepLink } from "../../shared/links";
import { navigate } from "../foreground";
import type { Host } from "../host";
import { settleDiscord, settleSocial, standInFor } from "./browser-sign-in";

/** Opens a link in the user's browser, after a question when it leads away from the service's own pages. */
export async function external(host: Host, raw: unknown): Promise<void> {
  const url = externalUrl(raw) ?? addressBack(host.main?.webContents.getURL() ?? "", raw);
  if (!url || !host.main) throw new Error("Only valid HTTPS links can open outside Vantro.");
  const { hostname, origin, pathname } = new URL(url);
  if (!OWN_WEB_HOSTS.includes(hostname)) {
    const { response } = await dialog.showMessageBox(host.main, {
      type: "question",
      message: `Open ${hostname} in your browser?`,
      detail: url,
      buttons: ["Cancel", "Open browser"],
      defaultId: 0,
      cancelId: 0,
      noLink: true,
    });
    if (response !== 1) return;
  }
  // The web deployment passes requests to the API on, as this host does for the page.
  const isForApi = origin === ORIGIN && /^\/v[12]\//.test(pathname);
  await shell.openExternal((isForApi && standInFor(host, url)) || url);
}

/** Follows a link that the operating system handed over; what the app doesn't know leaves no trace. */
export function deepLink(host: Host, raw: string): void {
  const link = parseDeepLink(raw);
  if (link?.kind === "navigate") navigate(host, link.href);
  else if (link?.kind === "discord") settleDiscord(host, link);
  else if (link?.kind === "social") settleSocial(host, link);
}
