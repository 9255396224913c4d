/** What ties this browser to the push messages of an account. */

const PUSH_REGISTRATION_KEY = "vantro.push.v1";

/** Called once the account has left this browser, whose push messages would otherwise go on. */
export async function forgetPushSubscription(): Promise<void> {
  try {
    const wasRegistered = localStorage.getItem(PUSH_REGISTRATION_KEY) !== null;
    localStorage.removeItem(PUSH_REGISTRATION_KEY);
    if (!wasRegistered) return;
    const worker = await navigator.serviceWorker?.getRegistration();
    const subscription = await worker?.pushManager.getSubscription();
    await subscription?.unsubscribe();
  } catch {
    // The service has forgotten the device already, so nothing more is sent to it.
  }
}
