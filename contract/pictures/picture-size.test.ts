import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { isShownSize, pictureFault } from "./picture-rules";
import { fillsMemory, measurePicture } from "./picture-size";
import { tinyGif, tinyJpeg, tinyPng } from "./testing/pictures";

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "#a39" }, limitInputPixels: false });

test.each<[name: string, made: Sharp]>([
  [
    "JPEG",
    picture(300, 70)
      .withExif({ IFD0: { ImageDescription: "x".repeat(9000) } })
      .jpeg(),
  ],
  ["progressive JPEG", picture(300, 70).jpeg({ progressive: true })],
  ["PNG", picture(300, 70).png()],
  ["GIF", picture(300, 70).gif()],
  ["WebP", picture(300, 70).webp()],
  ["lossless WebP", picture(300, 70).webp({ lossless: true })],
  ["WebP with a list", picture(300, 70).withIccProfile("p3").webp()],
  ["AVIF", picture(300, 70).avif()],
])("the size of a %s is known before it is drawn", async (_name, made) => {
  const bytes = new Uint8Array(await made.toBuffer());
  expect(measurePicture(bytes)).toEqual({ width: 300, height: 70, frames: 1 });
  for (const length of [0, 3, 15, 20, 25]) measurePicture(bytes.subarray(0, length));
});

test.each(["gif", "webp"] as const)("the frames of a moving %s are counted", async (form) => {
  const colours = Array.from({ length: 5 }, (_, index) => ({ r: index * 40, g: 9, b: 9 }));
  const frames = colours.map(
    (background) => ({ create: { width: 30, height: 7, channels: 3, background } }) as const,
  );
  const made = sharp(await Promise.all(frames.map((frame) => sharp(frame).png().toBuffer())), {
    join: { animated: true },
  });
  const bytes = new Uint8Array(await made.toFormat(form).toBuffer());
  expect(measurePicture(bytes)).toEqual({ width: 30, height: 7, frames: 5 });
});

test("a picture can't hide its size from this while browsers still find it", () => {
  const jpeg = tinyJpeg(20_000);
  const parted = Uint8Array.of(0xff, 0xd8, 0xff, 0xfe, 0, 3, 7, 9, 9, 0, 0xff, 0xff, ...jpeg.subarray(2));
  expect(measurePicture(parted)).toMatchObject({ width: 20_000 });
  const gif = tinyGif(10);
  // The frame is larger than the whole.
  gif.set([0, 0x40], gif.indexOf(0x2c) + 5);
  expect(measurePicture(gif)).toMatchObject({ width: 16_384, height: 10 });
});

test.each([
  [tinyPng(1024), null],
  [tinyPng(1025, 10), "That picture is larger than 1024 pixels."],
  [tinyGif(1000, 1000, 300), null],
  [tinyGif(1000, 1000, 2000), "That animation has too many frames."],
])("a face is one of many on the screen", (bytes, fault) => {
  const size = measurePicture(bytes);
  expect(size && pictureFault(size, "face")).toBe(fault);
});

test.each([
  [tinyJpeg(8000), false, false],
  [tinyPng(20_000), true, false],
  [tinyPng(4096), false, true],
  [tinyGif(1000, 1000, 2000), true, false],
])("what fills the memory isn't drawn unasked", (bytes, isHuge, isShown) => {
  const size = measurePicture(bytes);
  expect(size && [fillsMemory(size), isShownSize(size)]).toEqual([isHuge, isShown]);
});
