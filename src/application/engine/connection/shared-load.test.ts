import { expect, onTestFinished, test, vi } from "vitest";
import { SharedLoad } from "./shared-load";

test("who has changed something gets data from after the change, and nobody loads twice at once", async () => {
  let stored = "old";
  let running = 0;
  let runs = 0;
  const load = new SharedLoad(async () => {
    runs += 1;
    running += 1;
    expect(running).toBe(1);
    const read = stored;
    await new Promise((resolve) => setTimeout(resolve, 1));
    running -= 1;
    return read;
  });
  const first = load.join();
  stored = "new";
  const answers = await Promise.all([first, load.join(), load.again(), load.again(), load.join()]);
  expect(answers).toEqual(["old", "old", "new", "new", "new"]);
  expect(runs).toBe(2);
});

test("a failed load doesn't keep the next one from running", async () => {
  const outcomes = [() => Promise.reject(new Error("offline")), async () => "here"];
  const load = new SharedLoad(async () => outcomes.shift()?.() ?? "again");
  const failed = load.join();
  const next = load.again();
  await expect(failed).rejects.toThrow("offline");
  expect([await next, await load.join()]).toEqual(["here", "again"]);
});

test("a crowd of changes is looked at a few times, and nobody's own change waits for that", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  let runs = 0;
  const load = new SharedLoad(async () => {
    runs += 1;
  }, 100);
  const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
  for (let n = 0; n < 100; n += 1) {
    void load.told();
    await pass(100);
  }
  expect(runs).toBeLessThan(10);
  void load.told();
  const before = runs;
  void load.again();
  await pass(100);
  expect(runs).toBe(before + 1);
});
