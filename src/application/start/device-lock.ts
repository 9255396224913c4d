/** One page of the browser at a time runs its device: two would fight over sessions and messages. */

const LOCK = "lyrax-web-device";
/** A page that has just been reloaded may find its own lock still held by the page it replaced. */
const ATTEMPTS = 6;
const BETWEEN_ATTEMPTS = 250;

/** Set for as long as this page has the lock. */
let whenLost: (() => void) | null = null;

/**
 * Answers whether this page runs the device now. `steal` takes it from another page; `onLost` runs when another page
 * takes it from this one.
 */
export async function acquireDeviceTabLock(steal: boolean, onLost: () => void): Promise<boolean> {
  // Not every browser has named locks, and without them nothing tells the pages apart.
  const locks: LockManager | undefined = navigator.locks;
  if (whenLost || !locks) {
    whenLost = onLost;
    return true;
  }
  for (let attempt = 1; ; attempt++) {
    if (await requestLock(locks, steal, onLost)) return true;
    if (attempt === ATTEMPTS) return false;
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_ATTEMPTS));
  }
}

function requestLock(locks: LockManager, steal: boolean, onLost: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const forTheLifeOfThePage = new Promise<never>(() => {});
    locks
      .request(LOCK, steal ? { steal } : { ifAvailable: true }, (lock) => {
        if (lock) whenLost = onLost;
        resolve(lock !== null);
        return lock ? forTheLifeOfThePage : undefined;
      })
      .catch((error) => {
        // A lock that is held ends with a failure only when it is stolen.
        const tell = whenLost ?? (() => reject(error));
        whenLost = null;
        tell();
      });
  });
}
