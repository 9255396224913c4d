/** The push provider's own client, as far as this app uses it. */
import type { PushConfig } from "../api/config";
import { ReadableError } from "../readable-error";

export class PushError extends ReadableError {
  override readonly name = "PushError";
}

export interface PushMessaging {
  /** Empty when the provider gave none. */
  getToken(vapidKey: string, worker: ServiceWorkerRegistration): Promise<string>;
  deleteToken(): Promise<void>;
}

/** This build has no client: it runs in the desktop app, which takes no push messages. */
export async function loadPushMessaging(_config: PushConfig): Promise<PushMessaging> {
  throw new PushError("This computer can't receive Firebase notifications.");
}
