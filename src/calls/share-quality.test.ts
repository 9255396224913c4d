import { expect, it } from "vitest";
import {
  allowedShareQualities,
  clampShareQuality,
  normaliseLimitation,
  SHARE_QUALITIES,
  SHARE_QUALITY_PRESETS,
  SHARE_QUALITY_STEPS,
  type ShareQuality,
  shareCaptureConstraints,
  shareEncodingFor,
} from "./share-quality";

const limit = (width: number, height: number, fps: number) => [{ width, height, fps }];

it.each([
  [undefined, ["standard", "high"]],
  [[], ["standard"]],
  [limit(640, 480, 60), ["standard"]],
  [limit(1280, 720, 30), ["standard"]],
  [limit(1920, 1080, 30), ["standard", "sharp"]],
  [limit(1080, 1920, 30), ["standard", "sharp"]],
  [limit(1920, 1080, 60), ["standard", "smooth", "sharp", "high"]],
  [
    [...limit(1280, 720, 60), ...limit(1920, 1080, 30)],
    ["standard", "smooth", "sharp"],
  ],
])("allows within %j: %j", (limits, allowed) => {
  expect(allowedShareQualities(limits)).toEqual(allowed);
});

it.each<[ShareQuality, ShareQuality[], ShareQuality]>([
  ["sharp", ["standard", "sharp"], "sharp"],
  ["high", ["standard", "sharp"], "sharp"],
  ["max60", ["standard", "high"], "high"],
  ["smooth", ["sharp", "high"], "sharp"],
  ["max", [], "standard"],
])("brings %s within %j", (wanted, allowed, used) => {
  expect(clampShareQuality(wanted, allowed)).toBe(used);
});

it("starts every way down at the preset itself, and only goes down", () => {
  for (const quality of SHARE_QUALITIES) {
    const [first, ...later] = SHARE_QUALITY_STEPS[quality];
    expect(SHARE_QUALITY_PRESETS[quality]).toMatchObject({ ...first });
    let previous = first;
    for (const step of later) {
      expect(step.maxBitrate).toBeLessThan(previous?.maxBitrate ?? 0);
      previous = step;
    }
  }
});

it.each([
  [1080, 1.5],
  [1000, 1.39],
  [720, 1],
  [600, 1],
  [0, 1],
])("scales a capture %i pixels high down by %d for 720", (capturedHeight, scale) => {
  const step = { height: 720, frameRate: 30, maxBitrate: 2_500_000 };
  expect(shareEncodingFor(step, capturedHeight)).toEqual({
    maxBitrate: 2_500_000,
    maxFramerate: 30,
    scaleResolutionDownBy: scale,
  });
});

it("asks for no size where browsers take none", () => {
  expect(shareCaptureConstraints("high")).toEqual({
    frameRate: { ideal: 60, max: 60 },
    width: { ideal: 1920, max: 1920 },
    height: { ideal: 1080, max: 1080 },
  });
  expect(shareCaptureConstraints("high", true)).toEqual({ frameRate: { ideal: 60, max: 60 } });
});

it("names unknown reasons of the browser alike", () => {
  expect(["cpu", undefined, "thermal"].map(normaliseLimitation)).toEqual(["cpu", "none", "other"]);
});
