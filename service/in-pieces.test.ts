/*
 * Drives noted work on a real store in a temporary folder and counts the calls of `settle`. Twenty
 * rounds close together, a pause, one more round and another pause have to lead to just two calls.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { notedWork } from "./in-pieces";
import type { Service } from "./service";
import { Store } from "./store/store";

test("the log is cleared once for all that is done in a while", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vantro-pieces-"));
  const store = Store.open(folder);
  // The work uses nothing else of the service unless a piece fails, when it would need `log`.
  const service = { store } as Service;
  const settle = vi.spyOn(store, "settle");
  const work = notedWork(
    "Counting",
    () => store.table<{ id: string }>("things"),
    () => false,
  );
  // Only `setTimeout` is faked, so `performance.now`, which limits a piece, runs on.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const calls: number[] = [];
  for (const rounds of [20, 1]) {
    for (let round = 0; round < rounds; round++) {
      // With 0 steps the record is left for `goOn` to finish.
      work.begin(service, { id: `${round}` }, 0);
      const done = work.goOn(service);
      await vi.advanceTimersByTimeAsync(50);
      await done;
    }
    calls.push(settle.mock.calls.length);
    await vi.advanceTimersByTimeAsync(10_000);
    await vi.waitFor(() => expect(settle.mock.calls.length).toBeGreaterThan(calls.at(-1) ?? 0));
  }
  vi.useRealTimers();
  // None during the twenty rounds, one by the end of the second work, two after the last pause.
  expect([...calls, settle.mock.calls.length]).toEqual([0, 1, 2]);
  store.close();
  await rm(folder, { recursive: true });
});
