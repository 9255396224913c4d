/** What ties this browser to the push messages of an account. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";

const PUSH_REGISTRATION_KEY = "vantro.push.v1";

/** The token that the service was told last. */
const PushRegistration = record({ deviceId: v.string(), token: v.string(), at: v.number() });
export type PushRegistration = v.InferOutput<typeof PushRegistration>;

export function readPushRegistration(): PushRegistration | null {
  try {
    return v.parse(PushRegistration, JSON.parse(localStorage.getItem(PUSH_REGISTRATION_KEY) ?? ""));
  } catch {
    return null;
  }
}

export function writePushRegistration(registration: PushRegistration | null): void {
  try {
    if (registration) localStorage.setItem(PUSH_REGISTRATION_KEY, JSON.stringify(registration));
    else localStorage.removeItem(PUSH_REGISTRATION_KEY);
  } catch {
    // The next start tells the service again.
  }
}

export function isPushRegistered(deviceId: string): boolean {
  return readPushRegistration()?.deviceId === deviceId;
}

/** Called once the account has left this browser, whose push messages would otherwise go on. */
export async function forgetPushSubscription(): Promise<void> {
  const wasRegistered = readPushRegistration() !== null;
  writePushRegistration(null);
  if (!wasRegistered) return;
  try {
    const worker = await navigator.serviceWorker?.getRegistration();
    const subscription = await worker?.pushManager.getSubscription();
    await subscription?.unsubscribe();
  } catch {
    // The service has forgotten the device already, so nothing more is sent to it.
  }
}
