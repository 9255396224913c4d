// @vitest-environment node
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { withoutMetadata } from "./without-metadata";

const PLACE = "Leipzig, Grassistrasse 8";

/** A turned photo in colours of its own, with its place in each way that a camera or a program writes it down. */
function photo() {
  const pixels = Buffer.from(Array.from({ length: 40 * 20 * 3 }, (_, at) => (at * 7) % 251));
  const GPS = { GPSLatitudeRef: "N", GPSLatitude: "51/1 20/1 0/1", GPSAreaInformation: PLACE };
  return sharp(pixels, { raw: { width: 40, height: 20, channels: 3 } })
    .withExif({ IFD0: { Orientation: "6", ImageDescription: PLACE }, IFD3: GPS })
    .withMetadata({ orientation: 6 })
    .withIccProfile("p3")
    .withXmp(`<x:xmpmeta xmlns:x="adobe:ns:meta/">${PLACE}</x:xmpmeta>`);
}

/** With the letters after which the pixels begin. */
const PHOTOS: readonly (readonly [type: string, made: Sharp, pixels: string])[] = [
  ["image/jpeg", photo().jpeg({ progressive: true }), "\xff\xda"],
  ["image/avif", photo().avif(), "mdat"],
];

async function cleaned(type: string, bytes: Uint8Array<ArrayBuffer>): Promise<Buffer> {
  const file = await withoutMetadata(new File([bytes], "a", { type, lastModified: 5 }));
  expect(file).toMatchObject({ name: "a", type, lastModified: 5 });
  return Buffer.from(await file.arrayBuffer());
}

async function look(bytes: Buffer) {
  const { autoOrient, icc, space } = await sharp(bytes).metadata();
  return { autoOrient, icc, space, pixels: await sharp(bytes).autoOrient().raw().toBuffer() };
}

test.each(PHOTOS)(
  "a photo loses its place, and keeps its pixels, its colours and its turn: %s",
  async (type, made) => {
    const before = await made.toBuffer();
    expect(before.includes(PLACE)).toBe(true);
    const after = await cleaned(type, new Uint8Array(before));
    expect(after.includes(PLACE)).toBe(false);
    const { exif } = await sharp(after).metadata();
    expect(exif?.findLastIndex((byte) => byte !== 0) ?? 0).toBeLessThan(40);
    expect(await look(after)).toEqual(await look(before));
  },
);

test.each(PHOTOS)(
  "a photo that breaks off keeps what it has of its pixels: %s",
  async (type, made, pixels) => {
    const whole = new Uint8Array(await made.toBuffer());
    const broken = whole.slice(0, Buffer.from(whole).indexOf(pixels, 0, "latin1") + 20);
    expect((await cleaned(type, broken)).subarray(-16)).toEqual(Buffer.from(broken.subarray(-16)));
    for (let length = 0; length < whole.length; length += 7) await cleaned(type, whole.slice(0, length));
  },
);

test("what hides behind a photo's end goes, and one that tells nothing stays the very file", async () => {
  const plain = sharp({ create: { width: 9, height: 9, channels: 3, background: "#a39" } });
  const bytes = new Uint8Array(await plain.jpeg().toBuffer());
  const file = new File([bytes], "a", { type: "image/jpeg" });
  expect(await withoutMetadata(file)).toBe(file);
  expect(await cleaned(file.type, new Uint8Array([...bytes, ...bytes]))).toEqual(Buffer.from(bytes));
});

function box(name: string, ...content: (string | Uint8Array)[]): Buffer {
  const inside = Buffer.concat(content.map((part) => Buffer.from(part as string, "latin1")));
  const head = Buffer.from(`\0\0\0\0${name}`, "latin1");
  head.writeUInt32BE(head.length + inside.length);
  return Buffer.concat([head, inside]);
}

const TRACK = box("trak", box("tkhd", "turned"), box("udta", box("name", PLACE)));
const KEYS = box("meta", box("keys", "com.apple.quicktime.location.ISO6709"), box("ilst", PLACE));
const MOVIE = box("moov", box("mvhd", "1 second"), TRACK, box("udta", box("\xa9xyz", PLACE)), KEYS);
test.each([
  ["video/mp4", Buffer.concat([box("ftyp", "isom"), MOVIE, box("mdat", "pictures"), box("meta", PLACE)])],
  ["video/quicktime", Buffer.concat([box("ftyp", "qt  "), box("mdat", "pictures"), MOVIE])],
])("a film loses its place, and everything else stays where it was: %s", async (type, before) => {
  const after = await cleaned(type, new Uint8Array(before));
  expect(after.includes(PLACE)).toBe(false);
  expect(after).toHaveLength(before.length);
  for (const part of ["pictures", "1 second", "turned"])
    expect(after.indexOf(part)).toBe(before.indexOf(part));
  for (let length = 0; length < before.length; length += 7) {
    expect(await cleaned(type, new Uint8Array(before.subarray(0, length)))).toHaveLength(length);
  }
});

test("music and recordings go out as they are", async () => {
  const song = Buffer.concat([box("ftyp", "M4A "), MOVIE, box("mdat", "sound")]);
  const file = new File([new Uint8Array(song)], "a", { type: "audio/mp4" });
  expect(await withoutMetadata(file)).toBe(file);
});
