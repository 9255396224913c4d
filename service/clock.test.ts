/*
 * Drives runClock with fake timers and a service that has only areas, realtime and log. The
 * listeners it registers land in come and leave, and calling them plays a connection that opens or
 * closes. turnsIn moves time on and counts the turns since it was last asked.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { runClock, SYSTEM_CLOCK } from "./clock";
import type { Service } from "./service";

test("the areas have their turn each second while somebody is there, and when the first one comes back", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const [come, leave]: [(() => unknown)[], (() => unknown)[]] = [[], []];
  const log = vi.fn();
  const works = vi.fn();
  const fails = () => Promise.reject(new Error("It can't be reached"));
  // The failing area stands first, so the counts also show that its failure doesn't cost the other
  // its turn.
  const areas = [
    { routes: [], everySecond: fails },
    { routes: [], everySecond: works },
  ];
  const realtime = {
    onOnline: (listener: () => unknown) => come.push(listener),
    onOffline: (listener: () => unknown) => leave.push(listener),
  };
  runClock({ areas, realtime, log } as unknown as Service, SYSTEM_CLOCK);
  const turnsIn = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    const turns = works.mock.calls.length;
    works.mockClear();
    return turns;
  };

  expect(await turnsIn(5)).toBe(0);
  await come[0]?.();
  // One turn at once on coming, then one in each of the five seconds.
  expect(await turnsIn(5)).toBe(6);
  await come[0]?.();
  leave[0]?.();
  expect(await turnsIn(5)).toBe(6);
  leave[0]?.();
  expect(await turnsIn(5)).toBe(0);
  await come[0]?.();
  expect(await turnsIn(0)).toBe(1);
  expect(log).toHaveBeenCalledWith(expect.stringContaining("It can't be reached"));
});
