import { expect, it } from "vitest";
import { Line } from "./line";

it("makes pictures smaller while much gets lost, and tries larger ones ever more rarely", () => {
  const line = new Line();
  const steps: string[] = [];
  // This line takes pictures that are one size smaller than the best.
  for (let second = 1; second <= 70; second++) {
    const before = line.smaller;
    for (let packet = 0; packet < 100; packet++) {
      if (line.smaller === 0 && packet % 5 === 0) line.noteLost();
      line.noteSent(second * 1000 + packet * 10);
    }
    if (line.smaller !== before) steps.push(`${second}: ${line.smaller}`);
  }
  expect(steps).toEqual(["3: 1", "23: 0", "24: 1", "64: 0", "65: 1"]);
});
