/** Push messages, which tell a browser of new messages while no page is open. The desktop app needs none. */
import { DAY_MS } from "../../../contract/time/durations";
import { getRuntimeConfig, type PushConfig } from "../api/config";
import type { Engine, EngineArea } from "../engine/engine";
import { getPreferences } from "../preferences/prefs";
import { hasServerFeature } from "../state/server-features";
import { loadPushMessaging, PushError, type PushMessaging } from "./push-client";
import { readPushRegistration, writePushRegistration } from "./push-registration";
import { activeServiceWorker, startServiceWorker } from "./service-worker";

/**
 * The name is checked against the server's feature list, so a server without it gets no
 * registration call.
 */
const FEATURE = "push-fcm";
/**
 * How long a successful registration counts as fresh. After that the same token is sent once more.
 */
const TOLD_AGAIN_AFTER = DAY_MS;

/**
 * Tried from top to bottom, and the first pattern that fits decides the text. An error that speaks
 * of both the push service and the network therefore gets the first answer.
 */
const FAILURES: readonly [RegExp, string][] = [
  [
    /push service|AbortError|registration failed/i,
    "The browser's push service refused. In Brave, turn on Settings › Privacy and security › Use Google services for push messaging, then try again.",
  ],
  [/permission/i, "Notifications aren't allowed for this site."],
  [
    /network|fetch/i,
    "Couldn't reach Google's notification service. Check your connection (in mainland China it needs a VPN).",
  ],
];

/**
 * The `in` checks look only for the interfaces and ask the user nothing. Permission and
 * configuration are judged elsewhere.
 */
export function isPushSupported(): boolean {
  return (
    !window.vantroDesktop &&
    "serviceWorker" in navigator &&
    "PushManager" in window &&
    "Notification" in window
  );
}

/**
 * Null has two causes that callers treat alike: the server doesn't offer the feature, or the
 * runtime configuration holds no push settings.
 */
export function activePushConfig({ state }: Engine): PushConfig | null {
  const isOffered = hasServerFeature(state.get(), FEATURE);
  return isOffered ? getRuntimeConfig().firebase : null;
}

/** Does nothing where push messages aren't possible or allowed. `force` tells the service also what it knows. */
export async function registerPush(engine: Engine, { force = false } = {}): Promise<void> {
  // The permission is only read here, never asked for, so this can run without a click. These
  // checks come before the messaging code is loaded.
  const config = activePushConfig(engine);
  if (!config || !isPushSupported() || Notification.permission !== "granted") return;
  const token = await requestToken(config);
  const { deviceId } = engine.device;
  const known = readPushRegistration();
  // Both must match. A token stored under another device id counts as unknown, and so does a
  // missing record, because undefined equals no device id.
  const isKnown = known?.deviceId === deviceId && known.token === token;
  // With the same token, a record 23 hours old ends here, while one 25 hours old goes on to the
  // call. `force` skips the check altogether.
  if (!force && isKnown && Date.now() - known.at <= TOLD_AGAIN_AFTER) return;
  await engine.api.call("PUT", "/v1/devices/current/fcm", { body: { token } });
  // Written only once the call has succeeded. A rejected call leaves the former record as it was,
  // so the next run doesn't take the new token for known.
  writePushRegistration({ deviceId, token, at: Date.now() });
}

async function requestToken(config: PushConfig): Promise<string> {
  // `ready` waits until a worker is active and doesn't reject. Without any worker, this line goes
  // on waiting.
  const worker = activeServiceWorker() ?? (await navigator.serviceWorker.ready);
  let token: string;
  try {
    const messaging: PushMessaging = await loadPushMessaging(config);
    token = await messaging.getToken(config.vapidKey, worker);
  } catch (error) {
    // A PushError already carries text for the user and passes unchanged. Anything else is
    // translated first.
    throw error instanceof PushError ? error : new PushError(pushErrorText(error));
  }
  if (!token) throw new PushError("No notification token was issued. Try again.");
  return token;
}

export function pushErrorText(error: unknown): string {
  // The name is put in front because "AbortError" stands there and not necessarily in the message.
  const text = error instanceof Error ? `${error.name} ${error.message}` : String(error);
  const known = FAILURES.find(([pattern]) => pattern.test(text));
  return known ? known[1] : "Background notifications couldn't be turned on.";
}

/** Never fails: what the service still sends is dropped. */
export async function disablePush(engine: Engine): Promise<void> {
  // Forgotten first, so that even if the calls below fail, the next registration finds no record
  // and tells the service again.
  writePushRegistration(null);
  await engine.api.call("DELETE", "/v1/devices/current/fcm").catch(() => {});
  const config = activePushConfig(engine);
  // Without a configuration the messaging code can't be loaded, so the browser's own token stays
  // undeleted.
  if (!config) return;
  await loadPushMessaging(config)
    .then((messaging) => messaging.deleteToken())
    .catch(() => {});
}

export interface PushFacts {
  supported: boolean;
  secure: boolean;
  serverOffers: boolean;
  configured: boolean;
  permission: string;
  /** The user wants notices. */
  enabled: boolean;
  registered: boolean;
  busy: boolean;
  error: boolean;
}

/** The first thing that stands in the way, or how far it is. */
export function pushStatus(facts: PushFacts) {
  if (!facts.supported) return "unsupported";
  if (!facts.secure) return "insecure";
  if (!facts.serverOffers) return "not-offered";
  if (!facts.configured) return "not-configured";
  if (facts.permission === "denied") return "denied";
  if (facts.permission !== "granted") return "needs-permission";
  if (!facts.enabled) return "off";
  // Comes before `busy` and `error`, so renewing an existing registration, or failing to, still
  // reads "on".
  if (facts.registered) return "on";
  if (facts.busy) return "registering";
  return facts.error ? "failed" : "needs-registration";
}

/** On these devices only pages on the home screen get push messages. Tablets call themselves Macintosh. */
export function needsHomeScreenForPush(userAgent: string, standalone: boolean, touchPoints: number): boolean {
  // A Macintosh with 5 touch points counts as a tablet, one with 0 as a computer.
  const isHandheld = /iPhone|iPad|iPod/.test(userAgent) || (/Macintosh/.test(userAgent) && touchPoints > 1);
  return isHandheld && !standalone;
}

export const PUSH: EngineArea = {
  goLive: (engine) => void startServiceWorker(engine),
  refreshed(engine) {
    // The settings say how it stands, and offer to try again.
    if (getPreferences().notifications) void registerPush(engine).catch(() => {});
  },
};
