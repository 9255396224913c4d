/*
 * Syncs that a test ends by hand show how callers of `done` share one sync and what a failed one
 * leaves behind. The last test puts its own promise in place of `kept` for every `Database` in the
 * process, then asks a running service over HTTP to see that the answer hangs on it.
 */
import { expect, test, vi } from "vitest";
import { serviceForFile } from "../testing/running";
import { Database } from "./database";
import { Syncing, syncFolder } from "./syncing";

const service = await serviceForFile();

interface End {
  resolve(): void;
  reject(error: Error): void;
}

/** Syncs that end when the test says so. */
function slowSyncing() {
  const ends: End[] = [];
  const syncing = new Syncing(() => new Promise((resolve, reject) => ends.push({ resolve, reject })));
  return { syncing, ends };
}

const isOver = (promise: Promise<void>) =>
  Promise.race([promise.then(() => true), new Promise((resolve) => setTimeout(resolve, 10, false))]);

test("one sync is enough for all changes of a moment, and what comes during it waits for the next", async () => {
  const { syncing, ends } = slowSyncing();
  await syncing.done();
  expect(ends).toHaveLength(0);

  const first = [1, 2, 3].map(() => {
    syncing.noteChange();
    return syncing.done();
  });
  expect(await isOver(Promise.race(first))).toBe(false);
  // Nothing has changed since the first sync began, so this waits for the running one. The change
  // noted next sets the state to behind again, and `late` needs a second sync.
  const reader = syncing.done();
  syncing.noteChange();
  const late = syncing.done();
  ends[0]?.resolve();
  await Promise.all([...first, reader]);
  expect(await isOver(late)).toBe(false);
  ends[1]?.resolve();
  await late;
  expect(ends).toHaveLength(2);
});

test("who waits hears that it failed, and the next one tries again", async () => {
  const { syncing, ends } = slowSyncing();
  syncing.noteChange();
  const failing = syncing.done();
  // Lets `syncNext` get as far as calling the sync. Before that `ends` is empty, the `?.` would
  // skip the rejection, and `failing` would never settle.
  await isOver(Promise.resolve());
  ends[0]?.reject(new Error("The disk is gone"));
  await expect(failing).rejects.toThrow("The disk is gone");
  // No new change is noted: the failure itself has set the state back to behind, which makes this
  // call start another sync.
  const again = syncing.done();
  await isOver(Promise.resolve());
  ends[1]?.resolve();
  await again;
});

test.runIf(process.platform === "linux")("a folder that can't be synced holds nobody up", async () => {
  await syncFolder("/proc");
});

test("no answer goes out before what it tells is on the disk", async () => {
  let end = () => {};
  const sync = new Promise<void>((resolve) => {
    end = resolve;
  });
  const kept = vi.spyOn(Database.prototype, "kept").mockReturnValue(sync);
  const ask = () => fetch(`${service.origin}/v1/auth/challenge`, { method: "POST" });
  const answer = ask();
  // The request must have reached `kept` first, or the check below would pass merely because it
  // was still on its way.
  await expect.poll(() => kept.mock.calls.length).toBeGreaterThan(0);
  expect(await isOver(answer.then(() => {}))).toBe(false);
  end();
  expect((await answer).status).toBe(200);
  kept.mockRejectedValue(new Error("The disk is gone"));
  expect((await ask()).status).toBe(500);
  kept.mockRestore();
});
