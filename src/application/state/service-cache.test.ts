/*
 * Drives a `serviceCache` with a made-up service and counts the requests that reach it. `serve`
 * sets up an engine that is online and a cache that follows `communitiesRev`; its `change` alters
 * the text first and then moves that revision, which is what makes the cache look again. Following
 * an entry stands for a screen that shows it, and ends with the test at the latest.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { ApiError } from "../api/api";
import { serviceCache } from "./service-cache";

/** A service that holds one text for each key. */
async function serve(source: { freshMs?: number } = {}) {
  const texts = new Map([["constructor", "first"]]);
  const load = vi.fn(async (_engine: unknown, key: string) => {
    // Read before the wait, so that an answer on its way keeps the old text when a change comes in
    // between.
    const text = texts.get(key);
    await new Promise((resolve) => setTimeout(resolve, 1));
    if (text === undefined) throw new ApiError(503, "down", "Down");
    return { text };
  });
  const engine = await makeEngine({ state: { connection: "online" } });
  const cache = serviceCache<{ text: string }>({ load, follows: "communitiesRev", ...source })(engine);
  const change = (text: string | undefined) => {
    if (text === undefined) texts.delete("constructor");
    else texts.set("constructor", text);
    // The revision is a time because the cache compares it with the time of its last request.
    engine.state.update((state) => ({ ...state, communitiesRev: performance.now() }));
  };
  const follow = () => {
    const stop = cache.follow("constructor", () => {});
    onTestFinished(stop);
    return stop;
  };
  const shown = () => cache.get("constructor");
  return { engine, texts, cache, load, change, follow, shown };
}

test("however many ask, each change is one request, and only for what somebody shows", async () => {
  const { cache, load, change, follow, shown } = await serve();
  expect(shown().value).toBeNull();
  const stops = [follow(), follow()];
  expect(await cache.fetch("constructor")).toEqual({ text: "first" });
  const first = shown().value;
  // Told twice, and once more while the answer is on its way.
  change("first");
  change("first");
  await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2));
  change("second");
  await vi.waitFor(() => expect(shown().value).toEqual({ text: "second" }));
  expect(first).toEqual({ text: "first" });
  // One request for the two followers and the fetch, one for the two changes told together, one
  // for "second".
  expect(load).toHaveBeenCalledTimes(3);

  for (const stop of stops) stop();
  // Only the timers are faked; `performance.now()`, by which the cache dates requests and changes,
  // runs on.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  change("third");
  change("fourth");
  await vi.advanceTimersByTimeAsync(200);
  // Without followers the changes only leave the entry stale. The next `follow` finds it old and
  // asks at once.
  expect([load.mock.calls.length, shown().value]).toEqual([3, { text: "second" }]);
  follow();
  await vi.waitFor(() => expect(shown().value).toEqual({ text: "fourth" }));
});

test("an answer that comes again unchanged stays the same object", async () => {
  const { cache, follow, shown } = await serve();
  follow();
  const first = await cache.fetch("constructor");
  await cache.reload("constructor");
  // `load` builds a new object for every request, so the sameness comes from `keepUnchanged`.
  expect(shown().value).toBe(first);
});

test("through a failure the last answer holds, and the next one who asks, or the line, tries again", async () => {
  const { engine, texts, cache, change, follow, shown } = await serve();
  follow();
  await cache.fetch("constructor");
  change(undefined);
  await vi.waitFor(() => expect(shown()).toEqual({ value: { text: "first" }, error: "Down" }));
  // A failure sets `askedAt` back to before all time, so `fetch` asks again instead of handing out
  // the old answer.
  await expect(cache.fetch("constructor")).rejects.toThrow("Down");
  // Only the step from another connection to "online" counts as news, so the line has to drop
  // first.
  engine.state.update((state) => ({ ...state, connection: "reconnecting" }));
  texts.set("constructor", "back");
  engine.state.update((state) => ({ ...state, connection: "online" }));
  await vi.waitFor(() => expect(shown()).toEqual({ value: { text: "back" }, error: null }));
});

test("what is long is asked for once in its time, unless the user has changed it", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { cache, load, change, follow, shown } = await serve({ freshMs: 60_000 });
  follow();
  await cache.fetch("constructor");
  change("a crowd comes");
  change("and goes");
  await vi.advanceTimersByTimeAsync(50_000);
  // 50 of the 60 seconds have passed, and both changes still wait for one timer.
  expect(load).toHaveBeenCalledTimes(1);
  // `reload` doesn't heed `freshMs`. The 60 seconds count anew from here, so "later" comes with
  // the third request.
  await cache.reload("constructor");
  expect(shown().value).toEqual({ text: "and goes" });
  change("later");
  await vi.advanceTimersByTimeAsync(61_000);
  expect([load.mock.calls.length, shown().value]).toEqual([3, { text: "later" }]);
});

test("whoever comes back soon after a change gets it as soon as its time has come", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const { cache, change, follow, shown } = await serve({ freshMs: 60_000 });
  const stop = follow();
  await cache.fetch("constructor");
  stop();
  change("meanwhile");
  // The change came while nobody followed, so no timer was set. The entry is stale but not yet
  // old, and following it sets a timer for the rest of the minute.
  follow();
  await vi.advanceTimersByTimeAsync(61_000);
  expect(shown().value).toEqual({ text: "meanwhile" });
});
