import { expect, it } from "vitest";
import { DownlinkCapacity } from "./downlink-capacity";

it("makes pictures smaller while much gets lost, and tries larger ones ever more rarely", () => {
  const capacity = new DownlinkCapacity();
  const steps: string[] = [];
  // This line takes pictures that are one size smaller than the best.
  for (let second = 1; second <= 70; second++) {
    const before = capacity.stepsDown;
    for (let packet = 0; packet < 100; packet++) {
      if (capacity.stepsDown === 0 && packet % 5 === 0) capacity.noteLost();
      capacity.noteSent(second * 1000 + packet * 10);
    }
    if (capacity.stepsDown !== before) steps.push(`${second}: ${capacity.stepsDown}`);
  }
  expect(steps).toEqual(["3: 1", "23: 0", "24: 1", "64: 0", "65: 1"]);
});

it("makes pictures smaller as soon as they come ever later, and not because the way is long", () => {
  const stepsAfter = (waits: readonly number[]) => {
    const capacity = new DownlinkCapacity();
    capacity.noteSent(10_000);
    for (const [number, wait] of waits.entries()) capacity.noteWait(wait, 10_000 + number * 150);
    return capacity.stepsDown;
  };
  expect(stepsAfter([60, 40, 200, 390, 370, 500, 700, 900])).toBe(1);
  expect(stepsAfter([400, 390, 410, 400, 420, 400, 410])).toBe(0);
  // What waits becomes less by itself.
  expect(stepsAfter([40, 400, 600, 800, 1500, 1200, 900, 600, 300, 40])).toBe(1);
});
