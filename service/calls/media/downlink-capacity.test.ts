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
