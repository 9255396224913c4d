// @vitest-environment node
import { expect, test } from "vitest";
import { shareShortfallText } from "../share-availability";
import type { ShareLimitation } from "../share-quality";
import { ShareQualityLadder } from "./share-ladder";

/** One sample every two seconds, from the time on that is given. */
function feed(ladder: ShareQualityLadder, start: number, times: number, limitation: ShareLimitation): number {
  // Returns the time at which the next sample is due, so that calls can be chained: three samples
  // from 0 on end at 4000 and give back 6000.
  let now = start;
  for (let sample = 0; sample < times; sample++, now += 2000) ladder.sample(limitation, now);
  return now;
}

test("a share steps down when it is held back, not twice at once, and never below its last step", () => {
  const ladder = new ShareQualityLadder("sharp");
  feed(ladder, 0, 2, "cpu");
  // "other" is neither a limit nor a good sign, yet it breaks the row: the two samples before it
  // and the two after it don't add up to a step.
  feed(ladder, 4000, 1, "other");
  feed(ladder, 6000, 2, "cpu");
  expect(ladder.level).toBe(0);
  let now = feed(ladder, 10_000, 1, "bandwidth");
  expect([ladder.level, ladder.current.height]).toEqual([1, 720]);
  // These fall 2, 4 and 6 seconds after the step at 10,000. There are enough of them, but the step
  // is too recent for another.
  now = feed(ladder, now, 3, "cpu");
  expect(ladder.level).toBe(1);
  feed(ladder, now, 20, "cpu");
  expect([ladder.level, ladder.current.frameRate]).toEqual([2, 15]);
});

test("it steps up again, and waits longer each time that this was too soon", () => {
  const ladder = new ShareQualityLadder("standard");
  let now = feed(ladder, 0, 3, "cpu");
  // The step down came at 4000. The ninth good sample is at 22,000, and only the tenth, at 24,000,
  // completes the 20 seconds of waiting.
  now = feed(ladder, now, 9, "none");
  expect(ladder.level).toBe(1);
  now = feed(ladder, now, 1, "none");
  expect(ladder.level).toBe(0);
  now = feed(ladder, now, 4, "cpu");
  expect(ladder.level).toBe(1);
  // The relapse at 32,000 followed the step up by 8 seconds, so the wait has doubled: the next
  // step up comes at 72,000, after 40 seconds.
  now = feed(ladder, now, 19, "none");
  expect(ladder.level).toBe(1);
  feed(ladder, now, 1, "none");
  expect(ladder.level).toBe(0);
});

const WHOLE = { width: 1920, height: 1080, frameRate: 30 };

// A capture a few pixels short of WHOLE needs no explanation, so the first case expects null.
test.each([
  [{ captured: { ...WHOLE, width: 1900, height: 1070 }, level: 0, limitation: "none" }, null],
  [
    { captured: { width: 1280, height: 720, frameRate: 15 }, level: 0, limitation: "none" },
    "Sharp asks for 1920×1080 at 30 fps: your computer captures 1280×720, at most 15 frames a second.",
  ],
  [
    { captured: WHOLE, level: 1, limitation: "cpu" },
    "Sharp asks for 1920×1080 at 30 fps: lowered to 720p at 30 fps for your computer.",
  ],
] as const)("why a share looks worse than asked for, case %#", (report, text) => {
  expect(shareShortfallText({ quality: "sharp", ...report })).toBe(text);
});
