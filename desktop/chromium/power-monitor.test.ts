/*
 * Fakes both clocks so that the seconds asleep equal `asleep`, then checks that one jump gives one
 * "resume".
 */
import { uptime } from "node:os";
import { expect, test, vi } from "vitest";
import { powerMonitor } from "./power-monitor";

vi.mock("node:os", () => ({ uptime: vi.fn() }));

test("a sleep is told once, after it has ended", () => {
  vi.useFakeTimers({ toFake: ["setInterval", "hrtime"] });
  let asleep = 100;
  vi.mocked(uptime).mockImplementation(() => asleep + Number(process.hrtime.bigint()) / 1e9);
  const onResume = vi.fn();
  powerMonitor.on("resume", onResume);

  vi.advanceTimersByTime(60_000);
  expect(onResume).not.toHaveBeenCalled();
  // The next check sees 3600 seconds more; the later ones compare with the new value.
  asleep += 3600;
  vi.advanceTimersByTime(60_000);
  expect(onResume).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
