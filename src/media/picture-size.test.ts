// @vitest-environment node
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { readPictureSize } from "./picture-size";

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
  expect(await readPictureSize(new Blob([bytes]))).toEqual({ width: 300, height: 70 });
  for (const length of [0, 3, 15, 20, 25]) await readPictureSize(new Blob([bytes.subarray(0, length)]));
});
