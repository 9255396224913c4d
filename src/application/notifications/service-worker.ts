/**
 * In a browser, the page's link to its service worker, which lives on while no page is open: it shows notices, wakes the
 * page when a push message arrives, and hands over the clicks. The desktop app has none.
 */
import { isJsonObject } from "../../../contract/reading/record";
import type { Engine } from "../engine/engine";
import { reconnect } from "../engine/messages/outbox";
import { getPreferences, subscribePreferences } from "../preferences/prefs";
import { completionOf, openDatabase } from "../storage/database";
import { openIn } from "./open-notice";

/** Where the worker reads what the user wants to be told. */
const PREFERENCES_DATABASE = "vantro-sw";

const TARGET = /^\/(?:home|dms|m|activity|later|settings|workspace)(?:\/[A-Za-z0-9_%-]{1,128}){0,4}$/;

let registration: ServiceWorkerRegistration | null = null;

export function activeServiceWorker(): ServiceWorkerRegistration | null {
  return registration?.active ? registration : null;
}

export async function startServiceWorker(engine: Engine): Promise<void> {
  if (window.vantroDesktop || !("serviceWorker" in navigator) || !window.isSecureContext) return;
  const hear = ({ data }: MessageEvent) => void hearWorker(engine, data);
  navigator.serviceWorker.addEventListener("message", hear, { signal: engine.live });
  // Without them the worker says less, or nothing.
  const mirror = () => void mirrorPreferences().catch(() => {});
  mirror();
  engine.live.addEventListener("abort", subscribePreferences(mirror));
  registration = await navigator.serviceWorker.register("/sw.js", { scope: "/" }).catch(() => null);
}

async function hearWorker(engine: Engine, message: unknown): Promise<void> {
  if (!isJsonObject(message)) return;
  const { type, href, database } = message;
  if (type === "vantro-wake") reconnect(engine);
  if (type !== "vantro-open" || typeof href !== "string" || !TARGET.test(href)) return;
  window.focus();
  openIn(engine, { href, database: typeof database === "string" ? database : engine.store.name });
}

async function mirrorPreferences(): Promise<void> {
  const { notifications, groupNotifications, notificationText } = getPreferences();
  const database = await openDatabase(PREFERENCES_DATABASE, 1, (made) => void made.createObjectStore("kv"));
  try {
    const transaction = database.transaction("kv", "readwrite");
    transaction.objectStore("kv").put({ notifications, groupNotifications, notificationText }, "prefs");
    await completionOf(transaction);
  } finally {
    database.close();
  }
}
