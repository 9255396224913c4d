import { expect, it } from "vitest";
import { UplinkCapacity } from "./uplink-capacity";

/** A page that sends as much as it may, or as it needs, over a line of 800 kbit/s on which up to `buffer` ms can wait. */
function send(seconds: number, { buffer = 300, losesAlways = 0, needs = 1000 } = {}) {
  const capacity = new UplinkCapacity();
  const seen = { longestWait: 0, lost: 0, slowest: needs };
  let waiting = 0;
  let number = 0;
  for (let now = 1000; now < seconds * 1000; now += 10) {
    const speed = Math.min(needs, (capacity.limit ?? Number.POSITIVE_INFINITY) / 1000);
    const takes = (10 * speed) / 800;
    waiting = Math.max(0, waiting - 10);
    number++;
    const isLost = waiting + takes > buffer || (losesAlways > 0 && number % losesAlways === 0);
    if (!isLost) {
      waiting += takes;
      capacity.note(number & 0xffff, (speed * 10) / 8, now);
    }
    // The sender's clock is an hour behind.
    if (now % 1000 === 0) capacity.noteReport(now - 3_600_000, now + waiting);
    if (now < 10_000) continue;
    if (isLost) seen.lost++;
    seen.longestWait = Math.max(seen.longestWait, waiting);
    seen.slowest = Math.min(seen.slowest, speed);
  }
  return { ...seen, isWeak: capacity.isWeak(seconds * 1000) };
}

it.each([
  ["a short queue", 100],
  ["a long one", 3000],
])("keeps a line with %s from filling up, and uses most of it", (_, buffer) => {
  const { longestWait, lost, slowest, isWeak } = send(120, { buffer });
  expect(longestWait).toBeLessThan(350);
  expect(lost).toBeLessThan(100);
  expect(slowest).toBeGreaterThan(500);
  expect(isWeak).toBe(true);
});

it("leaves a line alone that carries everything", () => {
  expect(send(120, { needs: 700 })).toMatchObject({ slowest: 700, isWeak: false });
});

it("doesn't slow down a line again and again that loses a little at any speed", () => {
  expect(send(120, { needs: 700, losesAlways: 20 }).slowest).toBeGreaterThan(450);
});
