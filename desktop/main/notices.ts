/** Shows the page's notices through the operating system. */
import { join } from "node:path";
import { Notification } from "electron";
import type { DesktopNotice } from "../shared/bridge";
import { isAppPath } from "../shared/policy";
import { navigate, show } from "./foreground";
import type { Host } from "./host";

const LIVE_LIMIT = 30;

/** The notices on screen by tag, oldest tag first. */
const live = new Map<string, Notification>();

/**
 * Requests that are switched off, unsupported or no object vanish silently; an object with bad
 * fields throws to the caller. Room is made only after the check, so a bad notice closes nothing,
 * and before the new one is stored, or it would close itself.
 */
export function handleNotifyRequest(host: Host, request: unknown): void {
  if (!host.preferences.value.notifications || !Notification.isSupported()) return;
  if (typeof request !== "object" || request === null) return;
  const notice = checkNotice(request);
  makeRoom(notice.tag);
  const notification = new Notification({
    title: notice.title,
    body: notice.body,
    silent: notice.silent === true,
    icon: join(host.appFolder, "desktop/resources/icon.png"),
  });
  live.set(notice.tag, notification);
  notification.on("click", () => {
    if (notice.href === null) show(host);
    else navigate(host, notice.href, notice.account);
  });
  notification.on("close", () => {
    // The close event of a replaced notice may come when its tag already belongs to the successor,
    // which must stay in the map.
    if (live.get(notice.tag) === notification) live.delete(notice.tag);
  });
  notification.show();
}

/**
 * Only the six known fields are copied, so extra ones are dropped.
 */
function checkNotice(request: object): DesktopNotice {
  const { title, body, tag, href, account, silent } = request as Record<keyof DesktopNotice, unknown>;
  const valid =
    isText(title, 200) &&
    isText(body, 2000) &&
    isText(tag, 300) &&
    (account === undefined || isText(account, 300)) &&
    (silent === undefined || typeof silent === "boolean") &&
    (href === null || (typeof href === "string" && isAppPath(href)));
  if (!valid) throw new Error("Invalid notification");
  return { title, body, tag, href, account, silent };
}

function isText(value: unknown, limit: number): value is string {
  return typeof value === "string" && value.length <= limit;
}

/** A notice replaces the one with its tag; a new tag may push out the oldest. */
function makeRoom(tag: string): void {
  const replaced = live.get(tag);
  if (replaced) {
    // The entry may stay: the caller overwrites it under the same tag, so the map doesn't grow.
    replaced.close();
    return;
  }
  const [oldest] = live;
  if (!oldest || live.size < LIVE_LIMIT) return;
  // Deleted here, the notice frees its place at once, whenever its close event arrives.
  live.delete(oldest[0]);
  oldest[1].close();
}
