// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NamedLocks } from "../../testing/named-locks";

// The waits between attempts run on a fake clock, and each test has locks that nobody holds yet.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { locks: new NamedLocks() });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The module as a page of its own has it. */
async function openPage() {
  // Each import after a reset has its own `whenLost`, while all of them share the locks of the one
  // navigator.
  vi.resetModules();
  const { acquireDeviceTabLock } = await import("./device-lock");
  const lost = vi.fn();
  return { acquire: (steal = false) => acquireDeviceTabLock(steal, lost), lost };
}

test("one page runs the device until another one takes it, and can take it back", async () => {
  const [first, second] = [await openPage(), await openPage()];
  // The second call is answered from `whenLost`, without another request for the lock.
  expect([await first.acquire(), await first.acquire()]).toEqual([true, true]);

  const refused = second.acquire();
  // Six attempts have five waits between them, 1250 ms in all. Only then is the page refused.
  await vi.advanceTimersByTimeAsync(5 * 250);
  expect([await refused, first.lost.mock.calls.length]).toEqual([false, 0]);

  expect(await second.acquire(true)).toBe(true);
  await vi.waitFor(() => expect(first.lost).toHaveBeenCalledOnce());
  // Losing the lock has cleared `whenLost`. Otherwise this call would answer true without taking
  // anything.
  expect(await first.acquire(true)).toBe(true);
  await vi.waitFor(() => expect(second.lost).toHaveBeenCalledOnce());
  expect(first.lost).toHaveBeenCalledOnce();
});

test("a reloaded page waits until the page that it replaced lets go", async () => {
  let leave = () => {};
  const left = new Promise<void>((resolve) => {
    leave = resolve;
  });
  void navigator.locks.request("lyrax-web-device", () => left);
  const acquired = (await openPage()).acquire();
  // The attempts at 0, 250 and 500 ms fail. The lock is let go at 600, and the attempt at 750 gets
  // it.
  await vi.advanceTimersByTimeAsync(600);
  leave();
  await vi.advanceTimersByTimeAsync(250);
  expect(await acquired).toBe(true);
});

test("a browser that refuses its locks doesn't pass for another page", async () => {
  const refusal = new DOMException("The document is not active.", "InvalidStateError");
  vi.stubGlobal("navigator", { locks: { request: () => Promise.reject(refusal) } });
  const page = await openPage();
  // A failure while the page holds no lock goes to the caller and not to `onLost`.
  await expect(page.acquire()).rejects.toBe(refusal);
  expect(page.lost).not.toHaveBeenCalled();
});
