/** One page of the browser at a time runs its device: two would fight over sessions and messages. */

const LOCK = "lyrax-web-device";
/** A page that has just been reloaded may find its own lock still held by the page it replaced. */
const ATTEMPTS = 6;
const BETWEEN_ATTEMPTS = 250;

let held = false;

/**
 * Answers whether this page runs the device now. `steal` takes it from another page; `onLost` runs when another page
 * takes it from this one.
 */
export async function acquireDeviceTabLock(steal: boolean, onLost: () => void): Promise<boolean> {
  if (held) return true;
  for (let attempt = 1; ; attempt++) {
    if (await requestLock(steal, onLost)) return true;
    if (attempt === ATTEMPTS) return false;
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_ATTEMPTS));
  }
}

function requestLock(steal: boolean, onLost: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const forTheLifeOfThePage = new Promise<never>(() => {});
    navigator.locks
      .request(LOCK, steal ? { steal } : { ifAvailable: true }, (lock) => {
        held = lock !== null;
        resolve(held);
        return held ? forTheLifeOfThePage : undefined;
      })
      .catch(() => {
        // Only a lock that was stolen ends its request with a failure.
        held = false;
        resolve(false);
        onLost();
      });
  });
}
